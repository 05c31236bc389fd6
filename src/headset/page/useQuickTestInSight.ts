import { type RefObject, useEffect, useRef } from 'react';
import { distinctUntilChanged, map, skip } from 'rxjs';
import type { QuickTestRun } from './QuickTestRun.ts';
import { takeLostFocus } from './takeLostFocus.ts';

/**
 * For the card of the quick test, at the top of the page. Whatever it asks for next, and what it has found, is in
 * sight: the button that led there may have been far below.
 */
export function useQuickTestInSight({ test, finished }: QuickTestRun): RefObject<HTMLElement | null> {
  const card = useRef<HTMLElement>(null);
  const shown = test ?? finished;
  const before = useRef(shown);
  useEffect(() => {
    const bringUp = () => {
      takeLostFocus(card.current);
      card.current?.closest('main')?.scrollTo(0, 0);
    };
    if (before.current !== shown) bringUp();
    before.current = shown;
    const step = () => (test?.learning ? test.learner.step : test?.current);
    const steps = test?.changes.pipe(map(step), distinctUntilChanged(), skip(1)).subscribe(bringUp);
    return () => steps?.unsubscribe();
  }, [test, shown]);
  return card;
}

import { type RefObject, useEffect, useRef } from 'react';
import { useValue } from '../../ui/useValue.ts';
import type { SignInFlow } from './SignInFlow.ts';

/**
 * After a failed attempt the focus is where the person can mend it, or at what they have to read; in a new form, at
 * the first thing to fill in. An opened page leaves it alone: no keyboard comes up unasked.
 */
export function useFocusThatFollows(flow: SignInFlow, page: RefObject<HTMLElement | null>): void {
  const { view, failures } = useValue(flow.state);
  const last = useRef({ view, failures });

  useEffect(() => {
    if (last.current.view === view && last.current.failures === failures) return;
    last.current = { view, failures };
    const { goOnAt } = flow.state.value.notice ?? {};
    const find = (selector: string) => page.current?.querySelector<HTMLElement>(selector);
    const target =
      find('[aria-invalid="true"]') ??
      (goOnAt && find(`[name="${goOnAt}"]`)) ??
      find('[role="alert"]') ??
      find('input:placeholder-shown, input[value=""]') ??
      find('h2');
    target?.focus();
    if (target instanceof HTMLInputElement) target.select();
  }, [flow, page, view, failures]);
}

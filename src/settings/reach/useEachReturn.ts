import { useEffect } from 'react';
import { filter, fromEvent, merge } from 'rxjs';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';

/** Reads now, and whenever the person may be back from the device's settings. A browser's own only take the focus. */
export function useEachReturn(read: () => unknown): void {
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!isInFront) return;
    const resumed = appLifecycle.pipe(filter((state) => state === 'resumed'));
    const following = merge(resumed, fromEvent(window, 'focus')).subscribe(() => read());
    return () => following.unsubscribe();
  }, [isInFront, read]);
}

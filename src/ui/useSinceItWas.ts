import { useLayoutEffect, useRef } from 'react';
import { ago } from '../host/ago.ts';

/**
 * Tells how long ago that was last true, in milliseconds. For what one press does for good: a press in the moment after
 * something lay over it was meant for that. `wasUntilNow`: before the first look, too.
 */
export function useSinceItWas(is: boolean, wasUntilNow = false): () => number {
  const lastAt = useRef(wasUntilNow ? Date.now() : Number.NEGATIVE_INFINITY);
  useLayoutEffect(() => {
    if (!is) return;
    return () => {
      lastAt.current = Date.now();
    };
  }, [is]);
  return () => (is ? 0 : ago(lastAt.current));
}

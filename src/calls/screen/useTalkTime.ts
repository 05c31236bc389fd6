import { useEffect, useReducer } from 'react';
import { OngoingCall } from '../OngoingCall.ts';

/** How long the call has run. The component is drawn anew as each of its seconds begins, so none is skipped. */
export function useTalkTime(): number {
  const [, tick] = useReducer((count: number) => count + 1, 0);
  const { elapsed } = OngoingCall.instance;
  useEffect(() => {
    const timer = setTimeout(tick, 1000 - (elapsed % 1000));
    return () => clearTimeout(timer);
  });
  return elapsed;
}

import { useLayoutEffect, useRef } from 'react';

const comesWithin = 1_000;

export interface SecondPress {
  /** The control was pressed for what it means now. */
  notePress(): void;
  /** That press has made another control of it, so recently that a press now was meant for the former one. */
  isMeantForTheFormer(): boolean;
}

/** For whoever presses twice: a control may have changed under their finger by then. */
export function useSecondPress(meaning: unknown): SecondPress {
  const last = useRef({ meaning, wasPressed: false, changedAt: Number.NEGATIVE_INFINITY });
  useLayoutEffect(() => {
    const { wasPressed } = last.current;
    if (meaning === last.current.meaning) return;
    const changedAt = wasPressed ? performance.now() : Number.NEGATIVE_INFINITY;
    last.current = { meaning, wasPressed: false, changedAt };
  }, [meaning]);
  return {
    notePress() {
      last.current.wasPressed = true;
    },
    isMeantForTheFormer: () => performance.now() - last.current.changedAt < comesWithin,
  };
}

import { useLayoutEffect, useState } from 'react';

const isNoneAfter = 500;

/**
 * For a control that its own press turns into another one. Whoever presses twice means the former both times, so the
 * control `shows` that one until they have stopped. What it shows is what a press does: none is lost.
 */
export function useSecondPress<T>(meaning: T) {
  const [{ shows, presses }, change] = useState({ shows: meaning, presses: 0 });
  useLayoutEffect(() => {
    if (shows === meaning) return;
    const become = () => change({ shows: meaning, presses: 0 });
    // Nobody's finger is there.
    if (presses === 0) return become();
    const settling = setTimeout(become, isNoneAfter);
    return () => clearTimeout(settling);
  }, [shows, meaning, presses]);
  return {
    shows,
    isSettling: shows !== meaning,
    notePress: () => change((now) => ({ ...now, presses: now.presses + 1 })),
  };
}

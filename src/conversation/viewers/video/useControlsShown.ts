import { useEffect, useState } from 'react';

const shownFor = 3_000;

/** The controls go a while after the last touch, as long as they `mayHide`. */
export function useControlsShown(mayHide: boolean) {
  // A new object for each touch, which starts the time anew.
  const [touch, setTouch] = useState({ isShown: true });
  useEffect(() => {
    if (!mayHide) setTouch({ isShown: true });
  }, [mayHide]);
  useEffect(() => {
    if (!mayHide || !touch.isShown) return;
    const timer = setTimeout(setTouch, shownFor, { isShown: false });
    return () => clearTimeout(timer);
  }, [mayHide, touch]);
  return {
    isShown: touch.isShown,
    show: () => setTouch({ isShown: true }),
    toggle: () => setTouch(({ isShown }) => ({ isShown: !isShown })),
  };
}

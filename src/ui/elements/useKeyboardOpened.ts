import { useEffect, useEffectEvent } from 'react';

// Less than this is a bar of the browser's, no keyboard.
const leastKeyboard = 100;

/** Tells when the on-screen keyboard comes up, and how high it is. */
export function useKeyboardOpened(onOpened: (height: number) => void): void {
  const opened = useEffectEvent(onOpened);
  useEffect(() => {
    const viewport = window.visualViewport;
    if (!viewport) return;
    let width = window.innerWidth;
    let tallest = window.innerHeight;
    let last = 0;
    const look = () => {
      // The scale is that of a pinch, which makes the visible part smaller too.
      const height = viewport.height * viewport.scale;
      // The whole page shrinks with the keyboard, so only its earlier height tells; a turned screen starts anew.
      tallest = window.innerWidth === width ? Math.max(tallest, height) : height;
      width = window.innerWidth;
      const inset = tallest - height;
      if (inset > leastKeyboard && last <= leastKeyboard) opened(inset);
      last = inset;
    };
    viewport.addEventListener('resize', look);
    return () => viewport.removeEventListener('resize', look);
  }, []);
}

import { useCallback, useState } from 'react';

/** Turns true, and stays so, when the element that takes the ref is about to be scrolled into view. */
export function useComesNear() {
  const [isNear, setIsNear] = useState(typeof IntersectionObserver === 'undefined');
  const watch = useCallback((element: HTMLSpanElement) => {
    const margins = { rootMargin: '400px', scrollMargin: '400px' };
    const observer = new IntersectionObserver((seen) => {
      if (seen.some(({ isIntersecting }) => isIntersecting)) setIsNear(true);
    }, margins);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [isNear, isNear ? undefined : watch] as const;
}

import { useCallback, useState } from 'react';

/** Quick tests have no screen: there everything is near. */
const hasAScreen = () => typeof IntersectionObserver !== 'undefined';

/** Whether the element that takes the ref is on the screen, or about to be scrolled into view. */
export function useIsNear() {
  const [isNear, setIsNear] = useState(() => !hasAScreen());
  const watch = useCallback((element: Element | null | undefined) => {
    if (!element || !hasAScreen()) return;
    const margins = { rootMargin: '400px', scrollMargin: '400px' };
    const tell = (seen: IntersectionObserverEntry[]) => setIsNear(seen.at(-1)?.isIntersecting ?? false);
    const observer = new IntersectionObserver(tell, margins);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [isNear, watch] as const;
}

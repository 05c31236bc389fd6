import { useEffect } from 'react';
import { useIsInFront } from '../pages/thisPage.ts';
import { AppNotifications } from './AppNotifications.ts';

/**
 * For a page that must be read. While it is in front, only so many toasts lie over it at a time, each in few lines: over
 * the element that gets the ref, and over nothing that comes after it.
 */
export function useFewToasts(most: 0 | 1 | 2 = 1): (over: HTMLElement | null) => (() => void) | undefined {
  const isInFront = useIsInFront();
  useEffect(() => (isInFront ? AppNotifications.instance.showAtMost(most) : undefined), [isInFront, most]);
  return reachBelowToasts;
}

/** However large texts are. */
function reachBelowToasts(over: HTMLElement | null): (() => void) | undefined {
  const [page, toasts] = [over?.parentElement, document.querySelector('[data-toasts]')];
  if (!over || !page || !toasts) return;
  const watching = new ResizeObserver(() => {
    over.style.minHeight = '';
    const end = toasts.getBoundingClientRect().bottom;
    if (over.getBoundingClientRect().bottom >= end) return;
    over.style.minHeight = `${end - page.getBoundingClientRect().top}px`;
  });
  watching.observe(toasts);
  return () => watching.disconnect();
}

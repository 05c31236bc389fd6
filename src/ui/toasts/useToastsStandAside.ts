import { useEffect, useLayoutEffect } from 'react';
import { useIsInFront } from '../pages/thisPage.ts';
import { AppNotifications } from './AppNotifications.ts';

/** The size of the texts, in pixels, from which a second toast would lie on the talk button of a small phone. */
const largeText = 24;

/** While this page is in front, toasts leave "Disconnect", the talk button and the row of the SOS button free. */
export function useToastsStandAside(): void {
  const isInFront = useIsInFront();
  // Not a `:has` in the styles: that would have the browser style the whole page anew after each change of it.
  useLayoutEffect(() => {
    document.body.toggleAttribute('data-toasts-aside', isInFront);
    return () => document.body.removeAttribute('data-toasts-aside');
  }, [isInFront]);
  useEffect(() => {
    const textSize = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
    return isInFront && textSize >= largeText ? AppNotifications.instance.showAtMost(1) : undefined;
  }, [isInFront]);
}

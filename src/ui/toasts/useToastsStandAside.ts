import { useLayoutEffect } from 'react';
import { useIsInFront } from '../pages/thisPage.ts';

/** While this page is in front, toasts leave "Disconnect" and the row of the SOS button free. */
export function useToastsStandAside(): void {
  const isInFront = useIsInFront();
  // Not a `:has` in the styles: that would have the browser style the whole page anew after each change of it.
  useLayoutEffect(() => {
    document.body.toggleAttribute('data-toasts-aside', isInFront);
    return () => document.body.removeAttribute('data-toasts-aside');
  }, [isInFront]);
}

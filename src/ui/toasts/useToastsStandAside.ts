import { useLayoutEffect } from 'react';
import type { AppResponsive } from '../layout/AppResponsive.ts';
import { useIsInFront } from '../pages/thisPage.ts';
import { useFewToasts } from './useFewToasts.ts';

/** From this height on, a second toast ends above the talk button, also where somebody needs help. */
const roomForTwo = 900;

/**
 * While this page is in front, toasts leave "Disconnect", the talk button and the row of the SOS button free, and the
 * quick controls, which lie where a second toast would.
 */
export function useToastsStandAside(
  { height, textScale, isCompact, isWatch }: AppResponsive,
  controlsAreOpen: boolean,
): void {
  const isInFront = useIsInFront();
  // Not a `:has` in the styles: that would have the browser style the whole page anew after each change of it.
  useLayoutEffect(() => {
    document.body.toggleAttribute('data-toasts-aside', isInFront);
    return () => document.body.removeAttribute('data-toasts-aside');
  }, [isInFront]);
  useFewToasts(controlsAreOpen || isCompact || isWatch || height / textScale < roomForTwo ? 1 : 2);
}

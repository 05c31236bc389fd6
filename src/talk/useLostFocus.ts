import { type RefObject, useEffect, useRef } from 'react';
import { useIsInFront } from '../ui/pages/thisPage.ts';

/**
 * A page that goes, such as an SOS or a call, may leave the focus nowhere. Then the talk button in this element gets it, or
 * the way to one: a call has taken people off their channel.
 */
export function useLostFocus(talk: RefObject<HTMLElement | null>, isJoined: boolean): void {
  const isInFront = useIsInFront();
  const wasCovered = useRef(false);
  useEffect(() => {
    wasCovered.current ||= !isInFront;
    if (!isInFront || !wasCovered.current) return;
    wasCovered.current = !isJoined;
    const { activeElement } = document;
    // A page that slides away still has it.
    const isLost = activeElement === document.body || activeElement?.closest('[inert]');
    if (isLost) talk.current?.querySelector('button')?.focus();
  }, [isInFront, isJoined, talk]);
}

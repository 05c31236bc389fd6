import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect } from 'react';
import { isAPlayedMouse } from '../ui/isAPlayedMouse.ts';
import { isByWhatHoldsNothing } from '../ui/isByWhatHoldsNothing.ts';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import type { ButtonHold } from './ButtonHold.ts';

/**
 * Makes a button one that is held: with a finger, the mouse, Space or Enter. What can hold nothing, such as a screen
 * reader, clicks to begin and clicks to end. The press also ends when its release would go unnoticed.
 */
export function useHeld(hold: ButtonHold) {
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!isInFront) return;
    const end = () => hold.end();
    const endWhenHidden = () => document.visibilityState === 'hidden' && end();
    window.addEventListener('blur', end);
    document.addEventListener('visibilitychange', endWhenHidden);
    return () => {
      window.removeEventListener('blur', end);
      document.removeEventListener('visibilitychange', endWhenHidden);
      end();
    };
  }, [hold, isInFront]);

  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0 || isAPlayedMouse(event)) return;
      hold.down(event.pointerId, event.pointerType, event.isPrimary);
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove({ pointerId, pointerType, buttons }: PointerEvent) {
      // A mouse tells of no release as long as another of its buttons is down.
      if (hold.isOn && !(buttons & 1)) hold.up(pointerId, pointerType);
    },
    onPointerUp: ({ pointerId, pointerType }: PointerEvent) => hold.up(pointerId, pointerType),
    onPointerCancel: ({ pointerId, pointerType }: PointerEvent) =>
      hold.up(pointerId, pointerType, { isCancelled: true }),
    onKeyDown(event: KeyboardEvent) {
      if (isTalkKey(event) && !event.repeat) hold.down('key', 'keyboard');
    },
    onKeyUp(event: KeyboardEvent) {
      // macOS tells of no key that comes up while Command is down.
      const mayBeUp = isTalkKey(event) || (event.key === 'Meta' && hold.isOn);
      if (mayBeUp) hold.up('key', 'keyboard');
    },
    onBlur() {
      if (!hold.isAtRest) hold.up('key', 'keyboard', { isCancelled: true });
    },
    onClick(event: MouseEvent) {
      // A finger or the mouse has had its press by now.
      if (!isByWhatHoldsNothing(event)) return;
      if (hold.isAtRest) hold.down('screenReader', 'click');
      else hold.up('screenReader', 'click');
    },
    /** A long press must not open anything. */
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
  };
}

function isTalkKey(event: KeyboardEvent): boolean {
  const isIt = event.key === ' ' || event.key === 'Enter';
  // Else the browser would turn it into a click.
  if (isIt) event.preventDefault();
  return isIt;
}

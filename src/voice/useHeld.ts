import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect } from 'react';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import type { TalkPress } from './TalkPress.ts';

/**
 * Makes a button one that is held: with a finger, the mouse, Space or Enter. Whoever can hold nothing, such as a screen
 * reader, clicks to begin and clicks to end. The press also ends when nobody would hear the letting go.
 */
export function useHeld(press: TalkPress) {
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!isInFront) return;
    const end = () => press.end();
    const endWhenHidden = () => document.visibilityState === 'hidden' && end();
    window.addEventListener('blur', end);
    document.addEventListener('visibilitychange', endWhenHidden);
    return () => {
      window.removeEventListener('blur', end);
      document.removeEventListener('visibilitychange', endWhenHidden);
      end();
    };
  }, [press, isInFront]);

  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      press.down(event.pointerId, event.pointerType);
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove({ pointerId, pointerType, buttons }: PointerEvent) {
      // A mouse tells of no release as long as another of its buttons is down.
      if (press.isOn && !(buttons & 1)) press.up(pointerId, pointerType);
    },
    onPointerUp: ({ pointerId, pointerType }: PointerEvent) => press.up(pointerId, pointerType),
    onPointerCancel: ({ pointerId, pointerType }: PointerEvent) =>
      press.up(pointerId, pointerType, { isCancelled: true }),
    onKeyDown(event: KeyboardEvent) {
      if (isTalkKey(event) && !event.repeat) press.down('key', 'keyboard');
    },
    onKeyUp(event: KeyboardEvent) {
      if (isTalkKey(event)) press.up('key', 'keyboard');
    },
    onBlur() {
      if (press.isOn) press.up('key', 'keyboard', { isCancelled: true });
    },
    onClick({ detail }: MouseEvent) {
      // A finger or the mouse has had its press by now.
      if (detail > 0) return;
      if (press.look.value === 'idle') press.down('screenReader', 'click');
      else press.up('screenReader', 'click');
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

import { isByWhatHoldsNothing } from './isByWhatHoldsNothing.ts';

let hasPressedWithoutAPointer = false;

globalThis.document?.addEventListener(
  'click',
  (click) => {
    // Enter in a field presses the form's button, too.
    const isWriting = document.activeElement?.matches('input, textarea');
    if (click.isTrusted && isByWhatHoldsNothing(click) && !isWriting) hasPressedWithoutAPointer = true;
  },
  { capture: true },
);

/** Somebody has pressed a button with neither a finger nor the mouse, as a screen reader does. */
export const movesByEar = (): boolean => hasPressedWithoutAPointer;

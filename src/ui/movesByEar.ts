let hasPressedWithoutAPointer = false;

globalThis.document?.addEventListener(
  'click',
  ({ detail, isTrusted }) => {
    // Enter in a field presses the form's button, too.
    const isWriting = document.activeElement?.matches('input, textarea');
    if (isTrusted && detail === 0 && !isWriting) hasPressedWithoutAPointer = true;
  },
  { capture: true },
);

/** Somebody has pressed a button with neither a finger nor the mouse, as a screen reader does. */
export const movesByEar = (): boolean => hasPressedWithoutAPointer;

import { fireEvent } from '@testing-library/react';

/** As Chromium presses for a screen reader: it plays a mouse without force, whose button is still down at the click. */
export function pressByEar(control: HTMLElement): void {
  const mouse = { pointerId: 1, pointerType: 'mouse', pressure: 0, button: 0 };
  fireEvent.pointerDown(control, { ...mouse, buttons: 1 });
  fireEvent.mouseDown(control, { button: 0, buttons: 1, detail: 1 });
  fireEvent.pointerUp(control, mouse);
  fireEvent.mouseUp(control, { button: 0, detail: 1 });
  fireEvent.click(control, { button: 0, buttons: 1, detail: 1 });
}

import type { MouseEvent } from 'react';

/**
 * For a control's `onMouseDown`, which a tap also brings: the focus stays in the text field. On a phone the keyboard
 * stays up, and on a desktop the next words are written.
 */
export function keepTheFocus(event: MouseEvent): void {
  if (!(event.target instanceof Element && event.target.matches('input, textarea'))) event.preventDefault();
}

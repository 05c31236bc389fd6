/** Gives a card the focus when what had it has gone, as the button that led to what the card shows now. */
export function takeLostFocus(card: HTMLElement | null): void {
  if (document.activeElement === document.body) card?.focus({ preventScroll: true });
}

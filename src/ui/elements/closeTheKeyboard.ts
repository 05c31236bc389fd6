/** For a list under a search field: who scrolls it has typed enough, and needs the room. */
export function closeTheKeyboard(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
}

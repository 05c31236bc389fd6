const notForText = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];
export const fields = `input:not(${notForText.map((type) => `[type="${type}"]`).join()}), textarea, select, [contenteditable]`;
export const controls = 'input, a, button, summary, [role], [tabindex="0"]';
const keysThatType = /^(Key|Digit|Numpad|Space)/;
const meansMore = ['defaultPrevented', 'isComposing', 'ctrlKey', 'altKey', 'metaKey', 'shiftKey'] as const;
const isPlain = (event: KeyboardEvent): boolean => !meansMore.some((is) => event[is]);

/** False for a key that is typed, is part of a shortcut, or presses what has the focus. */
export function isFreeForAHotkey(event: KeyboardEvent): boolean {
  const { code, target } = event;
  if (!isPlain(event)) return false;
  if (!(target instanceof Element)) return true;
  if (keysThatType.test(code) && target.matches(fields)) return false;
  return code !== 'Space' || !target.matches(controls);
}

/** No message begins with a blank. */
export const isABlankTooMany = (event: KeyboardEvent): boolean =>
  event.key === ' ' &&
  isPlain(event) &&
  event.target instanceof HTMLTextAreaElement &&
  event.target.value === '';

/** None of its controls has the focus. */
export const isOnTheDialogItself = (event: KeyboardEvent): boolean =>
  isPlain(event) && event.target instanceof Element && event.target.matches('[role="dialog"]');

/** A letter that no field takes: somebody writes, and hasn't seen that yet. */
export function isWrittenNowhere({ code, target, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  if (!/^(Key|Digit)/.test(code) || ctrlKey || altKey || metaKey) return false;
  return !(target instanceof Element && target.matches(fields));
}

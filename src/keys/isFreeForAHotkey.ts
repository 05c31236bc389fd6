import { filter, fromEvent, map, merge, type Subscription } from 'rxjs';

const notForText = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];
const fields = `input:not(${notForText.map((type) => `[type="${type}"]`).join()}), textarea, select, [contenteditable]`;
const controls = 'input, a, button, summary, [role], [tabindex="0"]';
const keysThatType = /^(Key|Digit|Numpad|Space)/;
const keysThatMove = /^(Tab|Enter|NumpadEnter|Arrow\w+|Home|End|Page\w+)$/;

/** The person came to what has the focus with the mouse or a finger, and needs no key to press it. */
let cameByPointer = false;

export function followTheFocus(): Subscription {
  const pointed = fromEvent(window, 'pointerdown', { capture: true }).pipe(map(() => true));
  const moved = fromEvent<KeyboardEvent>(window, 'keydown', { capture: true }).pipe(
    filter(({ code }) => keysThatMove.test(code)),
    map(() => false),
  );
  return merge(pointed, moved).subscribe((isIt) => {
    cameByPointer = isIt;
  });
}

/** False for a key that is typed, is part of a shortcut, or presses what has the focus. */
export function isFreeForAHotkey(event: KeyboardEvent): boolean {
  const { code, target, defaultPrevented, isComposing, ctrlKey, altKey, metaKey, shiftKey } = event;
  if (defaultPrevented || isComposing || ctrlKey || altKey || metaKey || shiftKey) return false;
  if (!(target instanceof Element)) return true;
  if (keysThatType.test(code) && target.matches(fields)) return false;
  return code !== 'Space' || cameByPointer || !target.matches(controls);
}

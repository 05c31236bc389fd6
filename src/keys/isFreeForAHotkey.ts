const fields = 'input, textarea, select, [contenteditable]';
const controls = `${fields}, a, button, summary, [role], [tabindex="0"]`;

/** False for a key that is typed, is part of a shortcut, or presses what has the focus. */
export function isFreeForAHotkey(event: KeyboardEvent): boolean {
  const { code, target, defaultPrevented, ctrlKey, altKey, metaKey, shiftKey } = event;
  if (defaultPrevented || ctrlKey || altKey || metaKey || shiftKey) return false;
  return !(target instanceof Element && target.matches(code === 'Space' ? controls : fields));
}

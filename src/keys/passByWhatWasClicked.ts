import { controls, fields } from './isFreeForAHotkey.ts';

const keysThatMove = /^(Tab|Enter|NumpadEnter|Arrow\w+|Home|End|Page\w+)$/;

/** Their last step was one with the mouse or a finger. */
let byPointer = false;
/** So it was when the focus came to where it is. */
let cameByPointer = false;
/** Their press of the space bar does. */
let goesBy = false;

if (typeof window !== 'undefined') {
  const pointed = ({ width, pressure }: PointerEvent) => {
    // So a screen reader clicks.
    if (width > 0 && pressure > 0) byPointer = cameByPointer = true;
  };
  const pressed = ({ code }: KeyboardEvent) => {
    if (keysThatMove.test(code)) byPointer = false;
  };
  const focusCame = () => {
    cameByPointer = byPointer;
  };
  window.addEventListener('pointerdown', pointed, { capture: true });
  window.addEventListener('keydown', pressed, { capture: true });
  window.addEventListener('focusin', focusCame, { capture: true });
}

/**
 * What has the focus since a click takes no space bar: people talk with it. The page hears it instead, as if nothing had
 * the focus. `data-own-space-bar` marks what works by it all the same.
 */
export function passByWhatWasClicked(event: KeyboardEvent): void {
  const { code, type, repeat, target } = event;
  if (code !== 'Space' || !(target instanceof Element)) return;
  // It ends where it began, whatever is clicked meanwhile: else the microphone stays open.
  if (type === 'keydown' && !repeat) goesBy = cameByPointer;
  if (!goesBy) return;
  if (!target.matches(controls) || target.matches(fields) || target.closest('[data-own-space-bar]')) return;
  event.stopImmediatePropagation();
  const same = new KeyboardEvent(type, event);
  // On a busy page it comes late, and whoever writes would seem to have paused.
  Object.defineProperty(same, 'timeStamp', { value: event.timeStamp });
  const isTaken = !document.body.dispatchEvent(same);
  // Where it would press nothing, it still scrolls.
  if (isTaken || target.matches('button, input, summary')) event.preventDefault();
}

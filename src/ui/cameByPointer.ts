import { BehaviorSubject, filter, fromEvent, map, merge } from 'rxjs';

const keysThatMove = /^(Tab|Enter|NumpadEnter|Arrow\w+|Home|End|Page\w+)$/;

/** The person came to what has the focus with the mouse or a finger, and needs no key to press it. */
export const cameByPointer = new BehaviorSubject(false);

if (typeof window !== 'undefined') {
  const pointed = fromEvent(window, 'pointerdown', { capture: true }).pipe(map(() => true));
  const moved = fromEvent<KeyboardEvent>(window, 'keydown', { capture: true }).pipe(
    filter(({ code }) => keysThatMove.test(code)),
    map(() => false),
  );
  merge(pointed, moved).subscribe(cameByPointer);
}

import { BehaviorSubject } from 'rxjs';

/** Whoever stops for that long can do without the keys for a moment. */
const pause = 3_000;

/** Whether somebody types into a field, be it of a page or of a sheet. */
export const isWriting = new BehaviorSubject(false);

let untilThePause: ReturnType<typeof setTimeout> | undefined;

function somethingWasWritten(event: Event): void {
  // A slider or a switch tells of an input, too, but not of one that was typed.
  if (!(event instanceof InputEvent)) return;
  clearTimeout(untilThePause);
  untilThePause = setTimeout(() => isWriting.next(false), pause);
  if (!isWriting.value) isWriting.next(true);
}

// On the way up, after React: were it to draw before it hears of an input, it would put the old text back.
if (typeof document !== 'undefined') document.addEventListener('input', somethingWasWritten);

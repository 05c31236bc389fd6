import { sameDayAs } from '../../../messages/sameDayAs.ts';
import { clockTime } from '../../../messages/whenItWasSent.ts';

/** Warns that the position of a call for help is an older one, and says how old. */
export function lastHereWords(at: Date | null, now: Date): string {
  if (!at) return 'Their location was off. This is where they last were.';
  const month = String(at.getMonth() + 1).padStart(2, '0');
  const day = sameDayAs(at, now) ? '' : ` on ${at.getDate()}/${month}`;
  return `Their location was off. Last here at ${clockTime(at)}${day}.`;
}

/*
 * Words a note's time by calendar days in local time, not by hours passed.
 */
import { clockTime, dateInNumbers } from '../../messages/whenItWasSent.ts';

/** "at 09:05", "yesterday at 23:59", "on 2024/02/03". */
export function whenItWasSaid(at: Date | null, now = new Date()): string {
  if (!at) return '';
  // On the 1st, one day ago is day 0, which `Date` turns into the last day of the month before.
  const midnight = (daysAgo: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo);
  if (at >= midnight(0)) return `at ${clockTime(at)}`;
  if (at >= midnight(1)) return `yesterday at ${clockTime(at)}`;
  return `on ${dateInNumbers(at)}`;
}

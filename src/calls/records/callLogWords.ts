import { calendarDaysAgo } from '../../messages/nameOfTheDay.ts';
import { clockTime, dayAndMonth } from '../../messages/whenItWasSent.ts';
import type { CallLogEntry } from './CallLogEntry.ts';

const recentDay = (at: Date, now: Date): string | undefined =>
  ['Today', 'Yesterday'][calendarDaysAgo(at, now)];

/** "Today", "Yesterday", "5 Mar", "5 Mar 2024". */
export function callDayGroup(at: Date, now = new Date()): string {
  return recentDay(at, now) ?? dayAndMonth(at, now);
}

/** "Today 09:07", "5 Mar, 09:07". */
export function callWhen(at: Date, now = new Date()): string {
  return `${recentDay(at, now) ?? `${dayAndMonth(at, now)},`} ${clockTime(at)}`;
}

/** Under the heading of a recent day, the clock is enough. */
export function callRowTime({ at, ago }: Pick<CallLogEntry, 'at' | 'ago'>, now = new Date()): string {
  if (!at) return ago ?? '';
  return recentDay(at, now) ? clockTime(at) : callWhen(at, now);
}

/** "A, B and C", "A, B and 2 others". */
export function groupParticipantSummary(peerNames: readonly string[]): string {
  const names = peerNames.map((name) => name.trim()).filter((name) => name !== '');
  if (names.length < 2) return names[0] ?? 'Group call';
  if (names.length > 3) return `${names.slice(0, 2).join(', ')} and ${names.length - 2} others`;
  return `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`;
}

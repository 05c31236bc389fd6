import { sameDayAs } from '../../messages/sameDayAs.ts';
import { clockTime, dateInNumbers } from '../../messages/whenItWasSent.ts';

const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const week = 7 * 24 * 3_600_000;

/** When a conversation's last message came, as short as its age allows. */
export function relativeChatTime(time: Date | null, now = new Date()): string {
  if (!time) return '';
  if (sameDayAs(time, now)) return clockTime(time);
  if (now.getTime() - time.getTime() < week) return weekdays[time.getDay()] ?? '';
  return dateInNumbers(time);
}

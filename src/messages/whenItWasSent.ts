import type { ChatMessage } from './ChatMessage.ts';
import { sameDayAs } from './sameDayAs.ts';

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** "5 Mar, 09:07", with the year when it is not this one. */
export function whenItWasSent({ at, ago }: ChatMessage, now = new Date()): string {
  return at ? `${dayAndMonth(at, now)}, ${clockTime(at)}` : (ago ?? '');
}

/** "5 Mar", or "5 Mar 2024" in another year. */
export function dayAndMonth(at: Date, now = new Date()): string {
  const year = at.getFullYear() === now.getFullYear() ? '' : ` ${at.getFullYear()}`;
  return `${at.getDate()} ${months[at.getMonth()]}${year}`;
}

/** "2024/03/05", in local time. */
export function dateInNumbers(at: Date): string {
  return [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join('/');
}

/** "09:07", in local time. */
export const clockTime = (at: Date): string => `${two(at.getHours())}:${two(at.getMinutes())}`;

/** "09:07", or "4 Mar, 23:00" for another day. */
export function shortTime(at: Date, now = new Date()): string {
  return sameDayAs(at, now) ? clockTime(at) : `${dayAndMonth(at, now)}, ${clockTime(at)}`;
}

const two = (part: number) => String(part).padStart(2, '0');

import type { ChatMessage } from './ChatMessage.ts';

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

/** "09:07", in local time. */
export function clockTime(at: Date): string {
  return [at.getHours(), at.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
}

/*
 * Builds the line of time, sender and remaining time for an entry. Parts that are null or empty
 * drop out before joining, so no separator is left dangling.
 */
import { clockTime, dayAndMonth } from '../../messages/whenItWasSent.ts';
import { NoticeItemEntity } from '../NoticeItemEntity.ts';
import type { WhatHappened } from './oneList.ts';

/** The line under an entry. */
export function whenAndWho({ time, sender, notice }: WhatHappened, branchWord: string, now: number): string {
  const about = notice && `From ${senderOf(notice, branchWord)}${timeLeft(notice, now)}`;
  return [time && dayAndTime(time), sender.trim(), about].filter(Boolean).join('  ·  ');
}

/** The year is left out, also of an older one. */
const dayAndTime = (time: Date) => `${dayAndMonth(time, time)}, ${clockTime(time)}`;

function senderOf(notice: NoticeItemEntity, branchWord: string): string {
  // A name found on the notice wins; its origin decides only when there is none.
  const named = NoticeItemEntity.sentBy(notice);
  if (named) return named;
  if (notice.origin === 'central') return 'Corvane';
  return `your ${notice.origin === 'branch' ? branchWord.toLowerCase() : 'manager'}`;
}

function timeLeft({ endsAt }: NoticeItemEntity, now: number): string {
  if (!endsAt) return '';
  // A notice that ends exactly now is finished already.
  if (endsAt.getTime() <= now) return ' - finished';
  // Each step rounds down: 150 minutes left reads as 2 hours, and 50 hours as 2 days.
  const minutes = Math.floor((endsAt.getTime() - now) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (hours < 1) return ` - stops in ${minutes} minutes`;
  return hours > 23 ? ` - stops in ${Math.floor(hours / 24)} days` : ` - stops in ${hours} hours`;
}

import { NoticeItemEntity } from '../NoticeItemEntity.ts';
import type { WhatHappened } from './oneList.ts';

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** The line under an entry. */
export function whenAndWho({ time, sender, notice }: WhatHappened, branchWord: string, now: number): string {
  const about = notice && `From ${senderOf(notice, branchWord)}${timeLeft(notice, now)}`;
  return [time && dayAndTime(time), sender.trim(), about].filter(Boolean).join('  ·  ');
}

function dayAndTime(time: Date): string {
  const clock = [time.getHours(), time.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
  return `${time.getDate()} ${months[time.getMonth()]}, ${clock}`;
}

function senderOf(notice: NoticeItemEntity, branchWord: string): string {
  const named = NoticeItemEntity.sentBy(notice);
  if (named) return named;
  if (notice.origin === 'central') return 'Corvane';
  return `your ${notice.origin === 'branch' ? branchWord.toLowerCase() : 'manager'}`;
}

function timeLeft({ endsAt }: NoticeItemEntity, now: number): string {
  if (!endsAt) return '';
  if (endsAt.getTime() <= now) return ' - finished';
  const minutes = Math.floor((endsAt.getTime() - now) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (hours < 1) return ` - stops in ${minutes} minutes`;
  return hours > 23 ? ` - stops in ${Math.floor(hours / 24)} days` : ` - stops in ${hours} hours`;
}

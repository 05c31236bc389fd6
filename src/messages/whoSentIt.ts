import { textForm } from '../network/contractReaders.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';

export function nameTheServerSent(value: unknown): string | null {
  return textForm(value).trim() || null;
}

/** The sender line of a system's message: who typed it, and in which system. */
export function whoSentIt(author: string | null, fallback: string, system: string | null): string {
  const [who, where] = [nameTheServerSent(author), nameTheServerSent(system)];
  if (who && where) return NoticeWords.format('chat.viaSystem', { author: who, system: where });
  return who ?? where ?? fallback;
}

/** In both languages of the app, whichever it speaks now. */
const wordsForASystem = ['', 'system', 'system messages', 'سیستم', 'پیام‌های سیستم'];

/** Whether a sender's name says no more than "system". */
export function isOnlyAWordForASystem(name: string | null): boolean {
  return wordsForASystem.includes((name ?? '').trim().replace(/\s+/g, ' ').toLowerCase());
}

import { textForm } from '../network/contractReaders.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { PttLocalizations } from '../ui/texts/PttLocalizations.ts';

export function nameTheServerSent(value: unknown): string | null {
  return textForm(value).trim() || null;
}

/** The sender line of a system's message: who typed it, and in which system. */
export function whoSentIt(author: string | null, fallback: string, system: string | null): string {
  const [who, where] = [nameTheServerSent(author), nameTheServerSent(system)];
  if (who && where) return NoticeWords.format('chat.viaSystem', { author: who, system: where });
  return who ?? where ?? fallback;
}

const spoken = [new PttLocalizations('en'), new PttLocalizations('fa')];

/** Whether a sender's name says no more than "system". */
export function isOnlyAWordForASystem(name: string | null): boolean {
  const translated = spoken.flatMap((texts) => [
    texts.text('chat.systemMark'),
    texts.text('chat.systemMessages'),
  ]);
  return ['', 'system', 'system messages', ...translated].map(plain).includes(plain(name ?? ''));
}

function plain(text: string): string {
  return text.trim().replace(/\s+/g, ' ').toLowerCase();
}

/*
 * Turns messages, oldest at the top, into the flat list of rows that is drawn. Sends that belong
 * together are folded first, and each resulting entry is then compared with its neighbours by
 * first message alone. An entry may be preceded by a day and by the line for new messages, in that
 * order, and becomes either a call row or a bubble that knows its place in a run.
 */
import type { ChatEntry } from '../../../messages/ChatEntry.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { foldSendsTogether } from '../../../messages/foldSendsTogether.ts';
import { nameOfTheDay } from '../../../messages/nameOfTheDay.ts';
import { sameDayAs } from '../../../messages/sameDayAs.ts';
import { sameRun } from '../../bubbles/sameRun.ts';

export interface EntryRow {
  readonly kind: 'entry';
  readonly entry: ChatEntry;
  readonly firstOfRun: boolean;
  readonly lastOfRun: boolean;
}

export type ThreadRow = { readonly key: string } & (
  | { readonly kind: 'day'; readonly name: string }
  | { readonly kind: 'newMessages' }
  /** A call of which the server tells no more than its text. */
  | { readonly kind: 'call'; readonly message: ChatMessage }
  | EntryRow
);

/** What the list shows, from the top down. A message without a time counts as sent now. */
export function threadRows(
  messages: readonly ChatMessage[],
  dividerAt: number | null,
  now: Date,
): readonly ThreadRow[] {
  const entries = foldSendsTogether(messages);
  const rows: ThreadRow[] = [];
  for (const [place, entry] of entries.entries()) {
    const [message] = entry.messages;
    const previous = entries[place - 1]?.messages[0];
    const next = entries[place + 1]?.messages[0];
    // Keys come from the first message's id, as in `day 3` and `3`, so the day and the entry below
    // it never share one.
    const key = String(message.id);

    // The first entry gets a day even if it has no time itself.
    if (!previous || startsADay(previous, message, now)) {
      rows.push({ kind: 'day', key: `day ${key}`, name: nameOfTheDay(message.at ?? now, now) });
    }
    // The divider may name a message in the middle of an album; the line then goes above the whole
    // album.
    if (entry.messages.some(({ id }) => id === dividerAt)) rows.push({ kind: 'newMessages', key: 'new' });
    if (message.kind === 'call' && !message.call) rows.push({ kind: 'call', key, message });
    else {
      const firstOfRun = !previous || !goesOn(previous, message, now);
      const lastOfRun = !next || !goesOn(message, next, now);
      rows.push({ kind: 'entry', key, entry, firstOfRun, lastOfRun });
    }
  }
  return rows;
}

function startsADay(previous: ChatMessage, message: ChatMessage, now: Date): boolean {
  // After a message without a time no day begins, since there is no date to compare with.
  return previous.at !== null && !sameDayAs(previous.at, message.at ?? now);
}

function goesOn(previous: ChatMessage, message: ChatMessage, now: Date): boolean {
  // A new day ends a run even where `sameRun` would let it go on.
  return !startsADay(previous, message, now) && sameRun(previous, message);
}

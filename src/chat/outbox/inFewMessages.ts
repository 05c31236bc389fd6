import { longestText } from '../requests/writing.ts';
import type { TextOnItsWay } from './Outbox.ts';

/** Puts what was written line by line together, as far as a message has room for it. */
export function inFewMessages(lines: readonly TextOnItsWay[]): readonly TextOnItsWay[] {
  const messages: TextOnItsWay[] = [];
  for (const line of lines) {
    const last = messages.at(-1);
    const both = last && inOne(last, line);
    if (both) messages.pop();
    messages.push(both || line);
  }
  return messages;
}

/** Under the first one's key. Null for what has to go by itself. */
function inOne(one: TextOnItsWay, next: TextOnItsWay): TextOnItsWay | null {
  const text = `${one.written.text}\n${next.written.text}`;
  const [answersOne, answersAnother] = [one, next].map(({ written }) => written.replyToId);
  if (text.length > longestText || (answersOne && answersAnother && answersOne !== answersAnother))
    return null;
  // Of what has arrived, the server takes no other words under its key.
  if (one.mayHaveArrived || next.mayHaveArrived) return null;
  const { answered, written } = answersOne ? one : next;
  const { replyToId, quotedText } = written;
  const { writtenAt } = next.written;
  const isPrepared = one.written.isPrepared && next.written.isPrepared;
  return {
    ...one,
    answered,
    isOneOfSeveral: true,
    written: { ...one.written, text, writtenAt, replyToId, quotedText, isPrepared },
    echo: { ...one.echo, body: text },
  };
}

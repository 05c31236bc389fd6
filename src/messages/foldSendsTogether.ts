/*
 * Walks the messages once, in the order given, and puts each into the newest run or starts
 * another, so that only neighbours fold and none is lost or moved. Size, deletion and sender are
 * asked first, then the key, and only without keys the look, time and captions.
 */
import type { ChatEntry } from './ChatEntry.ts';
import type { ChatMessage } from './ChatMessage.ts';
import { contentOf } from './contentOf.ts';
import { isProtected } from './mediaOf.ts';

const largestAlbum = 10;
const longestGap = 60_000;

/** Pictures and videos that were sent together become one entry; every other message is its own. */
export function foldSendsTogether(messages: readonly ChatMessage[]): ChatEntry[] {
  const runs: [ChatMessage, ...ChatMessage[]][] = [];
  for (const message of messages) {
    const run = runs.at(-1);
    if (run && joinsTheRun(run, message)) run.push(message);
    else runs.push([message]);
  }
  return runs.map((run) => ({ messages: run }));
}

function joinsTheRun(run: ChatEntry['messages'], message: ChatMessage): boolean {
  const [first] = run;
  // Looking at the first is enough for the run: a deleted message never joins one, so it can only
  // stand at its start.
  if (run.length >= largestAlbum || first.deleted || message.deleted) return false;
  if (first.senderId !== message.senderId) return false;
  // A key on either side settles it. Equal keys join whatever the kind, time or captions, and a
  // keyed message never joins one without a key.
  if (first.groupKey || message.groupKey) return first.groupKey === message.groupKey;

  if (!isPlainPicture(first) || !isPlainPicture(message)) return false;
  // Measured from the last of the run, so an album may span more than a minute in all.
  const before = run.at(-1)?.at;
  if (!before || !message.at || Math.abs(message.at.getTime() - before.getTime()) > longestGap) return false;
  const captions = [...run, message].filter(({ body }) => body.trim());
  return captions.length <= 1;
}

function isPlainPicture(message: ChatMessage): boolean {
  if (isProtected(message) || message.photoExpired || message.replyTo) return false;
  const { kind } = contentOf(message);
  return kind === 'image' || kind === 'video';
}

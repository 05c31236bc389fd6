/*
 * Builds the chat that a practice server starts with. The scripts of the workplace are flattened
 * into single lines and put in order of time, and each is then written through addMessage into the
 * one chat object they all share. Because that goes past the sending code, no right or pause
 * applies to these lines.
 */
import { personCalled } from '../organisation/people.ts';
import type { Organisation } from '../organisation/records.ts';
import type { Workplace } from '../Subject.ts';
import { conversationsOf, namedIn } from './Conversation.ts';
import { sampleUpload } from './media/samples.ts';
import { addMessage } from './messages.ts';
import type { Chat, ChatRecords } from './records.ts';
import { inTheHarbour, inTheMountains, type Line, type Script } from './startingConversations.ts';

/** Everything has been read, so that whatever is unread was written while the server ran. */
export function startingChat(before: Organisation, workplace: Workplace): ChatRecords {
  const { groups, looks, prepared, scripts } = workplace === 'harbour' ? inTheHarbour() : inTheMountains();
  const chat: Chat = {
    messages: [],
    groups,
    looks,
    blocked: {},
    pinned: {},
    prepared: { texts: prepared, revision: 1 },
    pageSize: 80,
    pauseSeconds: 0,
    storage: { lastId: 5000, branchMb: 500, serverMb: 1000, bytesPerSecond: 0 },
  };
  const lines = scripts.flatMap((script) => script.lines.map((line) => ({ script, line })));
  // Oldest first across all scripts, since ids are given in the order of writing and later code
  // takes a higher id for a newer message. Lines of the same minute keep the order of their
  // script.
  lines.sort((a, b) => b.line.minutesAgo - a.line.minutesAgo);
  for (const { script, line } of lines) write({ ...before, chat }, script, line);
  return { chat };
}

function write(organisation: Organisation, { seenBy, where }: Script, line: Line): void {
  const { from, body, minutesAgo, answers, reactions = {}, pinned = false, edited = false } = line;
  const { chat } = organisation;
  const idOf = (handle: string) => personCalled(organisation, handle).id;
  const conversation = namedIn(where, conversationsOf(organisation, personCalled(organisation, seenBy)));
  // A script that names a conversation its viewer doesn't have stops the start with a clear
  // message.
  if (!conversation) throw new Error(`${seenBy} is not in ${JSON.stringify(where)}.`);
  const at = new Date(Date.now() - minutesAgo * 60_000);
  // Must come before addMessage, or the line would find itself. Lines of other conversations may
  // lie between, hence the comparison of keys.
  const earlier = chat.messages.findLast((one) => one.conversation === conversation.key);
  const upload = line.file && sampleUpload(chat, line.file);
  const { receipts } = addMessage(chat, conversation, {
    ...(typeof from === 'string' ? { senderId: idOf(from) } : { senderId: null, system: from }),
    ...(upload && { content: { kind: upload.kind, upload }, groupKey: line.album ?? '' }),
    body,
    at,
    pinned,
    edited,
    replyToId: answers && earlier ? earlier.id : null,
    reactions: Object.entries(reactions).map(([handle, emoji]) => ({ personId: idOf(handle), emoji })),
  });
  // Changes the receipts inside the stored message, because addMessage returns the very object it
  // keeps.
  for (const receipt of receipts) Object.assign(receipt, { deliveredAt: at, readAt: at });
}

/*
 * Stores messages and keeps account of who has received and read them. A new message gets one
 * receipt for each member but its sender, and delivery and reading later fill in the dates on
 * those receipts. Storing and telling are separate steps: a caller adds or changes a message first
 * and then calls tellMembers.
 */
import type { Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import type { Chatter, Found } from './Chatter.ts';
import type { Conversation } from './Conversation.ts';
import type { Chat, Message, Receipt } from './records.ts';
import { wakeReaders } from './wakeReaders.ts';

export type Draft = Pick<Message, 'senderId' | 'body'> & Partial<Message>;

/** Keeps a new message and tells nobody. */
export function addMessage({ messages }: Chat, { key, members }: Conversation, draft: Draft): Message {
  // The draft is spread last and so replaces any default, which also means that a field given as
  // undefined would wipe its default out. Ids count on from the last message, so the list must
  // stay in order of id. A system message has no sender to leave out, and all members get a
  // receipt.
  const message: Message = {
    id: (messages.at(-1)?.id ?? 0) + 1,
    conversation: key,
    system: null,
    content: { kind: 'text' },
    at: new Date(),
    clientKey: null,
    groupKey: '',
    replyToId: null,
    quotedText: '',
    forwardedFrom: null,
    edited: false,
    deleted: false,
    pinned: false,
    reactions: [],
    hiddenFor: [],
    receipts: members
      .filter(({ id }) => id !== draft.senderId)
      .map(({ id }) => ({ personId: id, deliveredAt: null, readAt: null })),
    ...draft,
  };
  messages.push(message);
  return message;
}

type Operation = 'sent' | 'edited' | 'reacted' | 'pinned' | 'removed' | 'cleared';

/** The event only says where to look: the words themselves are fetched with the reader's own rights. */
export function tellMembers(
  server: PracticeServer,
  { message, conversation }: Found,
  operation: Operation,
): void {
  const { scope, channelId, group, members } = conversation;
  const data = { operation, scope, group_id: group?.id, message_id: message.id };
  // The sender is told too, if a member. Only a new message goes on to wakeReaders.
  for (const member of members) server.signaling.tell(member, { name: 'live:message', channelId, data });
  if (operation === 'sent') wakeReaders(server, { message, conversation });
}

/**
 * Undefined for the sender, who has no receipt. This is why unreadIn compares with null: one's own
 * messages give undefined there and don't count as unread.
 */
export function receiptOf({ receipts }: Message, { id }: Person): Receipt | undefined {
  return receipts.find(({ personId }) => personId === id);
}

/** Their app has heard of these. */
export function markDelivered({ person }: Chatter, messages: Message[]): void {
  for (const message of messages) {
    const receipt = receiptOf(message, person);
    // A second report leaves the first time of delivery as it was.
    if (receipt) receipt.deliveredAt ??= new Date();
  }
}

export function unreadIn(chatter: Chatter, conversation: Conversation): Message[] {
  return chatter
    .messagesIn(conversation)
    .filter((message) => !message.deleted && receiptOf(message, chatter.person)?.readAt === null);
}

/** Reads everything up to a message. The writers hear of it, and so do the reader's other devices. */
export function markRead(chatter: Chatter, conversation: Conversation, upToId: number): void {
  const { server, person } = chatter;
  const read = unreadIn(chatter, conversation).filter(({ id }) => id <= upToId);
  if (read.length === 0) return;
  // What is read was also delivered, so no receipt has a reading without a delivery.
  markDelivered(chatter, read);
  for (const receipt of read.flatMap((message) => receiptOf(message, person) ?? []))
    receipt.readAt = new Date();
  const { scope, channelId, group } = conversation;
  const data = { scope, group_id: group?.id, user_id: person.id, message_id: upToId };
  // Each person hears once, however many of their messages were read. System messages have no
  // writer and drop out.
  for (const id of new Set([person.id, ...read.flatMap(({ senderId }) => senderId ?? [])])) {
    server.signaling.tell({ id }, { name: 'live:message-read', channelId, data });
  }
}

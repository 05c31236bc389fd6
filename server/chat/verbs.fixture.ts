import { personCalled } from '../organisation/people.ts';
import type { Restriction } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { edit, pin, react, remove } from './actions.ts';
import { type Asked, Chatter } from './Chatter.ts';
import { block } from './colleagues.ts';
import { addMessage, markRead, tellMembers } from './messages.ts';
import type { Group, Message, SystemVoice } from './records.ts';
import { send } from './sending.ts';

/** A conversation as the one who acts sees it. `{ to: 'amara' }` is their private one with her. */
export type Where = 'team' | 'branch' | 'system' | { channel: string } | { group: number } | { to: string };

export function scopeKeys({ organisation }: PracticeServer, where: Where): Asked {
  if (where === 'system') return { scope: 'private', peer: 'system' };
  if (typeof where === 'string') return { scope: where };
  if ('channel' in where) return { scope: 'channel', channel_id: where.channel };
  if ('group' in where) return { scope: 'group', group_id: where.group };
  return { scope: 'private', recipient_user_id: personCalled(organisation, where.to).id };
}

export const chatterCalled = (server: PracticeServer, who: string) =>
  new Chatter(server, personCalled(server.organisation, who));

function inConversation(server: PracticeServer, who: string, where: Where) {
  const chatter = chatterCalled(server, who);
  return { chatter, conversation: chatter.conversation(scopeKeys(server, where)) };
}

/** A colleague writes, with their own rights. `more` are further keys of the request: `reply_to`, `kind` … */
export function writes(
  server: PracticeServer,
  who: string,
  where: Where,
  body: string,
  more: Asked = {},
): Message {
  return send(chatterCalled(server, who), { body, ...more, ...scopeKeys(server, where) });
}

export function edits(server: PracticeServer, who: string, { id }: Pick<Message, 'id'>, body: string): void {
  edit(chatterCalled(server, who), { message_id: id, body });
}

/** An empty emoji takes their reaction off. */
export function reacts(
  server: PracticeServer,
  who: string,
  { id }: Pick<Message, 'id'>,
  emoji: string,
): void {
  react(chatterCalled(server, who), { message_id: id, emoji });
}

export function pins(server: PracticeServer, who: string, { id }: Pick<Message, 'id'>, pinned = true): void {
  pin(chatterCalled(server, who), { message_id: id, pinned });
}

export function removes(server: PracticeServer, who: string, { id }: Pick<Message, 'id'>): void {
  remove(chatterCalled(server, who), { message_ids: [id] });
}

export function reads(server: PracticeServer, who: string, where: Where): void {
  const { chatter, conversation } = inConversation(server, who, where);
  markRead(chatter, conversation, Number.POSITIVE_INFINITY);
}

export function blocks(server: PracticeServer, who: string, whom: string): void {
  block(chatterCalled(server, who), { user_id: personCalled(server.organisation, whom).id });
}

/** What stands in a conversation for somebody, oldest first. Looking reads nothing. */
export function messagesOf(server: PracticeServer, who: string, where: Where): Message[] {
  const { chatter, conversation } = inConversation(server, who, where);
  return chatter.messagesIn(conversation);
}

/** The operator writes to somebody's system messages, or into another conversation of theirs. */
export function systemWrites(
  server: PracticeServer,
  to: string,
  body: string,
  { where = 'system', ...system }: SystemVoice & { where?: Where } = {},
): Message {
  const { conversation } = inConversation(server, to, where);
  const message = addMessage(server.organisation.chat, conversation, { senderId: null, system, body });
  tellMembers(server, { message, conversation }, 'sent');
  return message;
}

/**
 * Adds "Message 1" to "Message N", written by the members in turn and read by all. A history holds the latest
 * `organisation.chat.pageSize` of them.
 */
export function fillConversation(
  server: PracticeServer,
  who: string,
  where: Where,
  count: number,
  wordsOf = (number: number) => `Message ${number}`,
): Message[] {
  const { conversation } = inConversation(server, who, where);
  const { members } = conversation;
  return Array.from({ length: count }, (_, index) => {
    const senderId = members[index % members.length]?.id ?? null;
    const message = addMessage(server.organisation.chat, conversation, {
      senderId,
      body: wordsOf(index + 1),
    });
    for (const receipt of message.receipts)
      Object.assign(receipt, { deliveredAt: message.at, readAt: message.at });
    return message;
  });
}

/** For a test that wants to begin with nothing written anywhere. */
export function emptyAllConversations({ organisation }: PracticeServer): void {
  organisation.chat.messages = [];
}

/** A manager closes somebody's chat, or opens it again. */
export function closeChatMenu({ organisation }: PracticeServer, who: string, closed = true): void {
  personCalled(organisation, who).permissions.chat_tab = !closed;
}

/** A manager keeps somebody from writing for an hour. `channel_chat` is every conversation but the private ones. */
export function restrict(
  { organisation }: PracticeServer,
  who: string,
  restricts: Restriction['restricts'] = ['private_chat', 'channel_chat'],
): void {
  personCalled(organisation, who).restriction = {
    id: 1,
    level: 'restricted',
    label: 'Restricted',
    reason: 'Keep the chat for work.',
    permanent: false,
    restricts,
    starts_at: new Date().toISOString(),
    ends_at: new Date(Date.now() + 3_600_000).toISOString(),
    summary: 'You cannot write for an hour.',
  };
}

/** A manager changes a group. Those who were in it and those who are now hear of it. */
export function changeGroup(
  { organisation, signaling }: PracticeServer,
  id: number,
  changes: Partial<Group>,
): void {
  const group = organisation.chat.groups.find((one) => one.id === id);
  if (!group) throw new Error(`There is no group ${id}.`);
  const told = new Set([...group.members, ...(changes.members ?? [])]);
  Object.assign(group, changes);
  for (const member of told)
    signaling.tell({ id: member }, { name: 'live:group-chats-changed', data: { group_id: id } });
}

export function prepareMessages({ organisation, signaling }: PracticeServer, texts: string[]): void {
  const revision = organisation.chat.prepared.revision + 1;
  organisation.chat.prepared = { texts, revision };
  for (const person of organisation.people) {
    signaling.tell(person, { name: 'live:prepared-messages-changed', data: { revision } });
  }
}

/*
 * Lists the private conversations, counts what is unread, and pins or clears conversations. The
 * list and the counts both go through `countWaiting`, which marks what it counts as delivered, so
 * these reads change state. Pins are conversation keys kept for each person in `chat.pinned`.
 * Clearing removes no message; it adds people to `hiddenFor` on each one.
 */
import type { FastifyInstance } from 'fastify';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { type Asked, type Chatter, chatApi } from './Chatter.ts';
import type { Conversation } from './Conversation.ts';
import { cardOf } from './colleagues.ts';
import { wasRead } from './messageAnswer.ts';
import { markDelivered, tellMembers, unreadIn } from './messages.ts';
import type { Message } from './records.ts';

export function inboxRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);
  chat.post('/conversations', conversations);
  chat.post('/unread', unread);
  chat.post('/pin-conversation', pinConversation);
  chat.post('/clear', clear);
}

/** The private ones in which something stands: the pinned first, then the latest. */
function conversations(chatter: Chatter) {
  if (!chatter.may('chat_tab')) throw new Refusal('customer_chat_menu_off');
  const rows = chatter.conversations
    .filter(({ peer }) => peer)
    .flatMap((conversation) => {
      // A conversation whose messages are all deleted gets no row, like one without messages.
      const last = chatter.messagesIn(conversation).findLast(({ deleted }) => !deleted);
      return last ? [rowOf(chatter, conversation, last)] : [];
    });
  // True counts as 1, so a pinned row with last message 40 comes before an unpinned one with 90.
  // Between two pinned or two unpinned rows the first difference is 0, and `||` goes on to the
  // higher message id.
  rows.sort((a, b) => Number(b.pinned) - Number(a.pinned) || b.last_message_id - a.last_message_id);
  return { conversations: rows };
}

function rowOf(chatter: Chatter, conversation: Conversation, last: Message) {
  const { organisation, person } = chatter;
  const { key, title, peer } = conversation;
  // A peer that is no person has no card; the row then carries user id 0 and the conversation's
  // title.
  return {
    ...(typeof peer === 'object' ? cardOf(chatter, peer) : { user_id: 0, peer, display_name: title }),
    last_message_id: last.id,
    last_message_kind: last.content.kind,
    last_message: missedBy(person.id, last) ? 'Missed call' : last.body,
    last_message_has_image: last.content.kind === 'image',
    last_message_at: last.at,
    last_message_from_me: last.senderId === person.id,
    last_message_read: wasRead(chatter, last),
    last_message_system_name: last.system?.system_name,
    unread: countWaiting(chatter, conversation),
    pinned: organisation.chat.pinned[person.id]?.includes(key) ?? false,
  };
}

/**
 * A call is missed from the receiving side alone; the caller sees the message's own body, whatever
 * the outcome.
 */
const missedBy = (personId: number, { senderId, content }: Message) =>
  content.kind === 'call' && senderId !== personId && !['completed', 'declined'].includes(content.outcome);

/** Of the channels only the one that they are on counts. */
function unread(chatter: Chatter, asked: Asked) {
  const byScope = { channel: 0, private: 0, team: 0, branch: 0, group: 0 };
  const groups: Record<number, number> = {};
  for (const conversation of chatter.conversations) {
    const { scope, channelId, group } = conversation;
    // Skipping comes before `countWaiting`, so messages in the other channels aren't marked as
    // delivered here.
    if (scope === 'channel' && channelId !== asked.active_channel_id) continue;
    const count = countWaiting(chatter, conversation);
    // Groups are counted twice over: 2 unread in group 7 and 3 in group 9 give 5 for the scope and
    // {7: 2, 9: 3} in `groups`.
    byScope[scope] += count;
    if (group) groups[group.id] = count;
  }
  return { unread: byScope, groups };
}

/** What an app has been told of counts as delivered. */
function countWaiting(chatter: Chatter, conversation: Conversation): number {
  const waiting = unreadIn(chatter, conversation);
  markDelivered(chatter, waiting);
  return waiting.length;
}

function pinConversation(chatter: Chatter, asked: Asked): undefined {
  // The scope stands after the spread, so it overrides one sent by the app, and the pin is put on
  // a private conversation.
  const { key } = chatter.conversation({ ...asked, scope: 'private' });
  const { pinned } = chatter.organisation.chat;
  // The key is taken out first, so pinning again doesn't list it twice. Anything but `true` in
  // `pinned` unpins.
  const others = pinned[chatter.person.id]?.filter((one) => one !== key) ?? [];
  pinned[chatter.person.id] = asked.pinned === true ? [...others, key] : others;
}

function clear(chatter: Chatter, asked: Asked): undefined {
  const conversation = chatter.conversation(asked);
  if (conversation.scope !== 'private') throw new Refusal('customer_chat_not_allowed');
  const forBoth = asked.both_sides === true;
  chatter.need(forBoth ? 'chat_clear_both' : 'chat_clear_own');
  const members = forBoth ? conversation.members : [chatter.person];
  const messages = chatter.organisation.chat.messages.filter((one) => one.conversation === conversation.key);
  for (const { hiddenFor } of messages) hiddenFor.push(...members.map(({ id }) => id));
  // The last message carries the news of the clearing, and `members` is narrowed to those for whom
  // it was cleared. An empty conversation has nothing to tell.
  const message = messages.at(-1);
  if (message)
    tellMembers(chatter.server, { message, conversation: { ...conversation, members } }, 'cleared');
}

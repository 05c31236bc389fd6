/*
 * Answers questions about conversations without changing them: the groups and their looks, the
 * prepared texts, the members and what was shared. `sharedKinds` alone decides what belongs under
 * a tab; `shared` filters a conversation's messages by it, and both the counts of `/about` and the
 * lists of `/shared-media` go through `shared`, so that they agree. A new tab therefore needs just
 * an entry in that map.
 */
import type { FastifyInstance } from 'fastify';
import type { PracticeServer } from '../PracticeServer.ts';
import { type Asked, type Chatter, chatApi } from './Chatter.ts';
import type { Conversation, Scope } from './Conversation.ts';
import { cardOf } from './colleagues.ts';
import { disappears } from './media/uploadsKept.ts';
import { messageAnswer } from './messageAnswer.ts';
import type { Message } from './records.ts';

/** Which messages stand under each tab of what was shared. */
const sharedKinds = new Map<string, (message: Message) => boolean>([
  ['pictures', ({ content }) => content.kind === 'image' && !disappears(content.upload)],
  ['videos', ({ content }) => content.kind === 'video'],
  ['files', ({ content }) => content.kind === 'file'],
  ['voice', ({ content }) => content.kind === 'voice'],
  ['links', ({ content, body }) => content.kind === 'text' && /\bhttps?:\/\/\S/i.test(body)],
]);

/** What conversations there are, who is in them and what was shared there. */
export function factRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);
  chat.get('/groups', groups);
  chat.get('/prepared-messages', preparedMessages);
  chat.post('/about', about);
  chat.post('/group', members);
  chat.post('/shared-media', (chatter, asked) => {
    const conversation = chatter.conversation(asked);
    chatter.need('chat_shared_media');
    // Reversing in place is harmless, as `shared` returns a fresh array. A request without a kind
    // asks for the tab 'undefined', which doesn't exist, and gets an empty list.
    const newestFirst = shared(chatter, conversation, String(asked.kind)).reverse();
    return { messages: newestFirst.map((message) => messageAnswer(chatter, conversation, message)) };
  });
}

function groups({ conversations, organisation, person }: Chatter) {
  const lookOf = (wanted: Scope) => {
    // Null results both when the chatter has no conversation of this scope and when no look is
    // stored under its key.
    const key = conversations.find(({ scope }) => scope === wanted)?.key;
    return (key && organisation.chat.looks[key]) ?? null;
  };
  return {
    groups: conversations.flatMap(({ group, members }) => {
      if (!group) return [];
      // In a group that `announcesOnly`, just those in `runBy` are told that they may write.
      const { id, name, icon, announcesOnly, runBy } = group;
      return {
        id,
        name,
        icon,
        people: members.length,
        may_write: !announcesOnly || runBy.includes(person.id),
      };
    }),
    team: lookOf('team'),
    branch: lookOf('branch'),
  };
}

function preparedMessages({ conversations, organisation }: Chatter) {
  const { texts, revision } = organisation.chat.prepared;
  // With the feature off the groups still appear, each with an empty list, and the revision is
  // still sent.
  const offered = (list: string[]) =>
    organisation.config.feature_flags.prepared_messages ? list.map((text) => ({ text })) : [];
  // `flatMap` removes one level of arrays, hence the double brackets: [[7, texts]] leaves the pair
  // [7, texts] that `fromEntries` needs.
  const ofGroups = conversations.flatMap(({ group }) => (group ? [[group.id, offered(group.prepared)]] : []));
  return { messages: offered(texts), by_group: Object.fromEntries(ofGroups), revision };
}

function about(chatter: Chatter, asked: Asked) {
  const conversation = chatter.conversation(asked);
  const { key, title, group, members } = conversation;
  // Every tab gets a count, 0 included. Pictures that disappear are missing from the count just as
  // from the list.
  const counts = [...sharedKinds.keys()].map((kind) => [kind, shared(chatter, conversation, kind).length]);
  // A group's own text wins over the stored look, even when it is empty, since `??` passes over
  // null and undefined alone. `shared` is true once a single member has another `panelCode` than
  // the chatter.
  return {
    name: title,
    about: group?.about ?? chatter.organisation.chat.looks[key]?.saying ?? '',
    people: members.length,
    shared: members.some(({ panelCode }) => panelCode !== chatter.person.panelCode),
    counts: Object.fromEntries(counts),
  };
}

/** Here a channel and a group are both named as the `room`. */
function members(chatter: Chatter, { scope, room }: Asked) {
  // The room is handed on in both roles, unchanged for a channel and as a number for a group; a
  // room that is no number becomes NaN in the second.
  const conversation = chatter.conversation({ scope, channel_id: room, group_id: Number(room) });
  return {
    name: conversation.title,
    members: conversation.members.map((member) => {
      const { handle, team, online, has_avatar } = cardOf(chatter, member);
      const runs_this = conversation.group?.runBy.includes(member.id) ?? false;
      return { id: member.id, name: member.name, handle, team, online, has_avatar, runs_this };
    }),
  };
}

function shared(chatter: Chatter, conversation: Conversation, kind: string): Message[] {
  const isOfKind = sharedKinds.get(kind);
  return isOfKind ? chatter.messagesIn(conversation).filter(isOfKind) : [];
}

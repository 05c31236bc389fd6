/*
 * Turns a stored message into the answer one particular reader gets. The reader's rights are
 * worked out first, then names, reactions and the answered message are looked up for that reader,
 * and last come the fields that belong to the kind of content. The same message can therefore look
 * different to two people: whether it is theirs, whether it was read and where a call for help
 * came from all depend on who asks.
 */
import { agoInWords } from './agoInWords.ts';
import type { Chatter } from './Chatter.ts';
import type { Conversation } from './Conversation.ts';
import { faceOf } from './colleagues.ts';
import { secondsLeftOf } from './livePlaces.ts';
import { mediaAnswer } from './media/mediaAnswer.ts';
import { messageRights } from './messageRights.ts';
import type { Message } from './records.ts';

/** A message as one reader gets it. */
export function messageAnswer(chatter: Chatter, conversation: Conversation, message: Message) {
  const { id, senderId, system, body, content, at, edited, deleted, pinned, forwardedFrom } = message;
  // Worked out once and used three times: whole, as the separate can_ fields, and to decide what
  // contentOf shows of a call for help.
  const rights = messageRights(chatter, { message, conversation });
  return {
    id,
    origin: system ? 'system' : 'person',
    sender_id: senderId,
    sender: senderOf(chatter, message),
    has_avatar: senderId !== null && faceOf(chatter, senderId).has_avatar,
    ...system,
    ...message.speech,
    mine: senderId === chatter.person.id,
    read: wasRead(chatter, message),
    kind: kindWord(content),
    body,
    at: at.toISOString(),
    ago: agoInWords(at),
    edited,
    deleted,
    pinned,
    reply_to: answeredBy(chatter, message),
    quoted_text: message.quotedText,
    forwarded_from: forwardedFrom?.name,
    forwarded_from_user_id: forwardedFrom?.personId,
    reactions: reactionsTo(chatter, message),
    rights,
    can_edit: rights.edit,
    can_delete: rights.delete,
    can_info: rights.info,
    ...contentOf(chatter, message, rights.see_sos),
  };
}

/** Plain words have none. */
const kindWord = ({ kind }: Message['content']) => (kind === 'text' ? '' : kind);

/**
 * A null sender means the system wrote it. Its own system_name is used where it has one, otherwise
 * the plain word.
 */
export function senderOf(chatter: Chatter, { senderId, system }: Message): string {
  return senderId === null ? (system?.system_name ?? 'System') : faceOf(chatter, senderId).name;
}

/** Only the writer is told. Among many, one reader is enough: the message's information names them all. */
export function wasRead({ person }: Chatter, { senderId, receipts }: Message): boolean {
  return senderId === person.id && receipts.some(({ readAt }) => readAt);
}

export function whoReacted(chatter: Chatter, { reactions }: Message) {
  return reactions.map(({ personId, emoji }) => ({ ...faceOf(chatter, personId), emoji }));
}

/**
 * Groups the reactions by emoji, in the order in which each emoji was first used, since a Set
 * keeps that order. Two thumbs and one heart give two entries, with counts 2 and 1.
 */
export function reactionsTo(chatter: Chatter, message: Message) {
  const everybody = whoReacted(chatter, message);
  return [...new Set(everybody.map(({ emoji }) => emoji))].map((emoji) => {
    const people = everybody.filter((one) => one.emoji === emoji);
    const mine = people.some(({ user_id }) => user_id === chatter.person.id);
    return { emoji, count: people.length, mine, people };
  });
}

function answeredBy(chatter: Chatter, { replyToId }: Message) {
  const earlier = replyToId && chatter.organisation.chat.messages.find(({ id }) => id === replyToId);
  // Covers both a message that answers nothing and one whose earlier message isn't found.
  if (!earlier) return undefined;
  const { id, body, deleted, content } = earlier;
  return { id, sender: senderOf(chatter, earlier), body, deleted, kind: kindWord(content) };
}

/**
 * The result is spread into the answer. A new kind of content needs its own case, or its fields
 * would silently be left out.
 */
function contentOf(chatter: Chatter, message: Message, seesWhere: boolean) {
  const { content, at } = message;
  switch (content.kind) {
    case 'text':
    case 'location':
      return {};
    case 'image':
    case 'video':
    case 'file':
    case 'voice':
      return mediaAnswer(chatter, message, content.upload);
    case 'call':
      return { call: { call_id: content.callId, outcome: content.outcome, seconds: content.seconds } };
    case 'contact':
      return { contact: faceOf(chatter, content.personId) };
    case 'live_location': {
      const { place, movedAt, stopped } = content;
      // Read once, so that sharing and seconds_left can't contradict each other.
      const seconds_left = secondsLeftOf(content);
      return {
        live_location: { ...place, sharing: seconds_left > 0, seconds_left, moved_at: movedAt, stopped },
      };
    }
    case 'sos': {
      const { place, source, placeAt, upload } = content;
      // Without the right or without a place this is false or null, and spreading it adds nothing:
      // the reader then learns only when help was asked for.
      const where = seesWhere && place && { ...place, position_source: source, position_at: placeAt };
      return {
        sos: { asked_at: at, ...where },
        ...(seesWhere && upload && mediaAnswer(chatter, message, upload)),
      };
    }
  }
}

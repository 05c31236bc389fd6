/*
 * Serves what can be done to a message that already stands, from editing and reacting to removing
 * and hiding. Most handlers fetch it through messageFor with the name of the right they need,
 * change the stored object in place and then tell the members. Nothing is rolled back, so every
 * check has to come before the first change. Hiding and the receipts concern the asker alone and
 * send no news.
 */
import type { FastifyInstance } from 'fastify';
import { readList, readText } from '../../src/host/readers.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { agoInWords } from './agoInWords.ts';
import { type Asked, type Chatter, chatApi } from './Chatter.ts';
import { faceOf } from './colleagues.ts';
import { replacePicture } from './media/uploading.ts';
import { reactionsTo, whoReacted } from './messageAnswer.ts';
import { messageFor } from './messageRights.ts';
import { tellMembers } from './messages.ts';
import { wordsIn } from './sending.ts';

/** In UTF-16 units; a family of four takes eleven. */
const longestEmoji = 32;

export function actionRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);
  // One path serves two jobs: a body with an image replaces the picture, and any other changes the
  // words.
  chat.post('/edit', (chatter, asked) => (asked.image ? replacePicture : edit)(chatter, asked));
  chat.post('/react', react);
  chat.post('/pin', pin);
  chat.post('/remove', remove);
  chat.post('/hide', hide);
  chat.post('/info', info);
  chat.post('/reactions/who', (chatter, asked) => ({
    people: whoReacted(chatter, chatter.find(asked.message_id).message),
  }));
}

export function edit(chatter: Chatter, asked: Asked): undefined {
  // Being allowed to edit is not enough; whoever may no longer write in the conversation, for
  // example under a restriction, may not change old words there either.
  chatter.needToWrite(chatter.find(asked.message_id).conversation);
  const found = messageFor(chatter, 'edit', asked.message_id);
  const body = wordsIn(asked);
  // Unchanged words end here, without an edited mark and without news to the members.
  if (body === found.message.body) return;
  Object.assign(found.message, { body, edited: true });
  tellMembers(chatter.server, found, 'edited');
}

/** Sets their one reaction, so that a request which comes twice does no harm. An empty one takes it off. */
export function react(chatter: Chatter, asked: Asked) {
  const found = messageFor(chatter, 'react', asked.message_id);
  const { message } = found;
  const emoji = readText(asked.emoji)?.trim();
  // Undefined is refused while an empty text passes, because the empty one is how a reaction is
  // taken off.
  if (emoji === undefined || emoji.length > longestEmoji) throw new Refusal('customer_chat_bad_message');
  const personId = chatter.person.id;
  message.reactions = message.reactions.filter((one) => one.personId !== personId);
  if (emoji) message.reactions.push({ personId, emoji });
  tellMembers(chatter.server, found, 'reacted');
  return { reactions: reactionsTo(chatter, message) };
}

export function pin(chatter: Chatter, asked: Asked): undefined {
  const found = messageFor(chatter, 'pin', asked.message_id);
  // Only a literal true pins; a missing value or any other takes the pin off.
  found.message.pinned = asked.pinned === true;
  tellMembers(chatter.server, found, 'pinned');
}

/** All or none. Only the mark that there was a message stays, and no reply goes on quoting it. */
export function remove(chatter: Chatter, asked: Asked): undefined {
  // Messages already removed are skipped, so a repeated request succeeds without doing anything.
  // An id that the asker cannot find refuses the whole request.
  const standing = readList(asked.message_ids).filter((id) => !chatter.find(id).message.deleted);
  // The map runs to its end before the loop starts, so the right to delete is checked for the
  // whole list first. With one's own message and then somebody else's, the refusal comes while
  // both are still intact.
  for (const found of standing.map((id) => messageFor(chatter, 'delete', id))) {
    const { message } = found;
    const emptied = {
      body: '',
      content: { kind: 'text' },
      quotedText: '',
      replyToId: null,
      forwardedFrom: null,
    };
    Object.assign(message, emptied, { deleted: true, edited: false, pinned: false, reactions: [] });
    // Replies carry their own copy of the quoted words, which would otherwise outlive the message.
    // Their replyToId stays.
    for (const reply of chatter.organisation.chat.messages) {
      if (reply.replyToId === message.id) reply.quotedText = '';
    }
    tellMembers(chatter.server, found, 'removed');
  }
}

function hide(chatter: Chatter, asked: Asked): undefined {
  const chosen = readList(asked.message_ids).map((id) => messageFor(chatter, 'delete_for_me', id));
  for (const { message } of chosen) message.hiddenFor.push(chatter.person.id);
}

/**
 * Counts and lists the receipts of one message. A receipt without a date passes its empty value on
 * to both the date and the words, instead of being put through agoInWords.
 */
function info(chatter: Chatter, asked: Asked) {
  const { receipts } = messageFor(chatter, 'info', asked.message_id).message;
  return {
    recipients_total: receipts.length,
    delivered_total: receipts.filter(({ deliveredAt }) => deliveredAt).length,
    read_total: receipts.filter(({ readAt }) => readAt).length,
    recipients: receipts.map(({ personId, deliveredAt, readAt }) => ({
      ...faceOf(chatter, personId),
      delivered_at: deliveredAt,
      delivered_ago: deliveredAt && agoInWords(deliveredAt),
      read_at: readAt,
      read_ago: readAt && agoInWords(readAt),
    })),
  };
}

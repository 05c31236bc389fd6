/*
 * Writes new messages, whether typed, sent with a file or forwarded. Each way hands writeOnce a
 * function that reads the request into a draft, and writeOnce decides whether that function runs
 * at all. It looks for an earlier message under the same client key, then reads the draft, checks
 * rights and pause, stores the message and tells the members. No step inside it waits, so two
 * requests can't both pass the check for the same key.
 */
import type { FastifyInstance } from 'fastify';
import { readInt, readText } from '../../src/host/readers.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { type Asked, type Chatter, chatApi } from './Chatter.ts';
import type { Conversation } from './Conversation.ts';
import { colleague } from './colleagues.ts';
import { placeIn, readPlace } from './livePlaces.ts';
import { kindUploadedIn, needToUpload, uploadedIn } from './media/uploading.ts';
import { messageAnswer, senderOf } from './messageAnswer.ts';
import { messageFor } from './messageRights.ts';
import { addMessage, type Draft, tellMembers } from './messages.ts';
import type { Content, Message } from './records.ts';

const longestText = 4000;
const longestShareSeconds = 8 * 3600;

/**
 * Calls for help and files are absent on purpose: writeOnce handles the first before it looks
 * here, and needToUpload answers for the second.
 */
const rightFor = {
  text: 'chat_send_text',
  call: 'call_start',
  contact: 'send_contact',
  location: 'send_location',
  live_location: 'send_live_location',
} as const;

export function sendRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);
  const answer = (chatter: Chatter, asked: Asked, message: Message) => ({
    id: message.id,
    message: messageAnswer(chatter, chatter.conversation(asked), message),
  });
  chat.post('/send', async (chatter, asked) =>
    answer(chatter, asked, await (kindUploadedIn(asked) ? sendWithAFile : send)(chatter, asked)),
  );
  chat.post('/forward', (chatter, asked) => answer(chatter, asked, forward(chatter, asked)));
}

export function send(chatter: Chatter, asked: Asked): Message {
  return writeOnce(chatter, asked, (conversation) => ({
    body: wordsIn(asked),
    content: contentIn(chatter, asked),
    ...replyIn(chatter, conversation, asked),
  }));
}

export async function sendWithAFile(chatter: Chatter, asked: Asked): Promise<Message> {
  // The upload is awaited before writeOnce starts, so that everything in there can run in one go.
  const uploaded = await uploadedIn(chatter, asked);
  // A caption may be missing or blank, while words that are there must keep to the same limit as a
  // text.
  const body = readText(asked.body)?.trim() ? wordsIn(asked) : '';
  return writeOnce(chatter, asked, () => ({ body, ...uploaded }));
}

/**
 * Trims before it measures: 4000 characters pass, 4001 are refused, and so are blanks alone.
 */
export function wordsIn({ body }: Asked): string {
  const words = readText(body)?.trim();
  if (!words || words.length > longestText) throw new Refusal('customer_chat_bad_message');
  return words;
}

function forward(chatter: Chatter, asked: Asked): Message {
  return writeOnce(chatter, asked, () => {
    const { message } = messageFor(chatter, 'forward', asked.message_id);
    // Keeps the first writer through a chain: when B passes on A's message and C passes on B's,
    // C's copy still names A.
    const first = message.forwardedFrom ?? { personId: message.senderId, name: senderOf(chatter, message) };
    return { body: message.body, content: message.content, forwardedFrom: first };
  });
}

type Written = Omit<Draft, 'senderId'> & { content: Content };

/** What comes again under its key was taken already, whatever would be said to it now. */
function writeOnce(chatter: Chatter, asked: Asked, read: (conversation: Conversation) => Written): Message {
  const { server, organisation, person } = chatter;
  const conversation = chatter.conversation(asked);
  // An empty key counts as none, or all sends with an empty key would be taken for one message.
  const clientKey = readText(asked.client_key) || null;
  // Spans every conversation, so the pause below also counts a message just written elsewhere.
  const own = organisation.chat.messages.filter(({ senderId }) => senderId === person.id);
  const taken =
    clientKey && own.find((one) => one.clientKey === clientKey && one.conversation === conversation.key);
  if (taken) return taken;

  // Read only now, so that a repeated send isn't refused for something that has changed since the
  // first one.
  const written = read(conversation);
  const { content, groupKey } = written;
  if (content.kind === 'sos') {
    refuseUnheardCall(conversation);
  } else {
    chatter.needToWrite(conversation);
    // Applies to forwarding as well: whoever passes on a file needs the right to send such a file
    // themselves.
    if ('upload' in content) needToUpload(chatter, content.upload);
    else chatter.need(rightFor[content.kind]);
    // An album is one send.
    if (!groupKey || groupKey !== own.at(-1)?.groupKey)
      refuseHaste(own.at(-1), organisation.chat.pauseSeconds);
  }
  const message = addMessage(organisation.chat, conversation, { ...written, senderId: person.id, clientKey });
  tellMembers(server, { message, conversation }, 'sent');
  return message;
}

/** Neither a restriction nor a pause holds back a call for help, nor that SOS on channels is switched off. */
function refuseUnheardCall({ peer }: Conversation): void {
  if (peer === 'system') throw new Refusal('customer_chat_read_only');
}

function refuseHaste(last: Message | undefined, pauseSeconds: number): void {
  if (!last || !pauseSeconds) return;
  // With a pause of 10 seconds and a last message 3.2 seconds ago, 6.8 are left and the sender is
  // told 7. After the full 10 it comes to 0 and passes.
  const retryAfter = Math.ceil(pauseSeconds - (Date.now() - last.at.getTime()) / 1000);
  if (retryAfter > 0) throw new Refusal('customer_chat_too_fast', { retryAfter });
}

function replyIn(chatter: Chatter, { key }: Conversation, asked: Asked) {
  // The empty object leaves the defaults of addMessage in place.
  if (asked.reply_to === undefined) return {};
  const { message } = chatter.find(asked.reply_to);
  // A reply shows the words it answers, so those of another conversation would leak.
  if (message.conversation !== key) throw new Refusal('customer_chat_message_not_found');
  const quotedText = readText(asked.quoted_text)?.trim().slice(0, longestText) ?? '';
  chatter.need('chat_reply');
  if (quotedText) chatter.need('chat_quote');
  // The reply to a deleted message stands, but it must not bring the deleted words back.
  return { replyToId: message.id, quotedText: message.deleted ? '' : quotedText };
}

function contentIn(chatter: Chatter, asked: Asked): Content {
  const kind = asked.kind ?? 'text';
  switch (kind) {
    case 'text':
      return { kind: 'text' };
    case 'contact': {
      // Reads the person's number from the text: a marker followed by 7 names person 7. Without a
      // match, colleague is asked for NaN.
      const named = /^CORVANE-CONTACT (\d+)/.exec(wordsIn(asked))?.[1];
      return { kind: 'contact', personId: colleague(chatter, Number(named)).id };
    }
    case 'location':
      return { kind: 'location', place: placeIn(asked) };
    case 'live_location': {
      // Ten hours asked for, 36000 seconds, become the longest share of 28800. A missing time
      // counts as 0 and is refused.
      const seconds = Math.min(readInt(asked.for_seconds) ?? 0, longestShareSeconds);
      if (seconds <= 0) throw new Refusal('customer_chat_bad_message');
      const until = new Date(Date.now() + seconds * 1000);
      return { kind: 'live_location', place: placeIn(asked), movedAt: new Date(), until, stopped: false };
    }
    case 'sos': {
      // Any other word, or none, counts as live.
      const source = asked.position_source === 'last_known' ? 'last_known' : 'live';
      // Unlike a shared place, this one may be null, so a call for help can go out without a
      // position.
      return { kind: 'sos', place: readPlace(asked), source, placeAt: readText(asked.position_at) };
    }
    default:
      throw new Refusal('customer_chat_bad_message');
  }
}

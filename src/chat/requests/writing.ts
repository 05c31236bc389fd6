import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readInt, readObject } from '../../host/readers.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { ChatResult } from '../ChatResult.ts';
import { addressOf } from './addressOf.ts';
import { act, notAsked, writeToChat } from './askTheChat.ts';
import { isClosedByABlock } from './blockedIds.ts';

export interface OutgoingText {
  readonly text: string;
  /** The same for every try of one send, so that the server takes it once. */
  readonly clientKey: string;
  readonly replyToId?: number | null;
  readonly quotedText?: string | null;
}

/** A place or a colleague's card. Its body is the text marker that stands for it. */
export interface OutgoingKind {
  readonly kind: 'location' | 'live_location' | 'contact';
  readonly body: string;
  readonly clientKey: string;
  readonly latitude?: number;
  readonly longitude?: number;
  /** For how long a live place is shared. */
  readonly forSeconds?: number;
}

export const doneOrCreated = [200, 201];

/** In characters. A server need not take more in one message. */
export const longestText = 4000;

export async function send(
  visit: AccountVisit,
  conversation: ConversationId,
  { text, clientKey, replyToId, quotedText }: OutgoingText,
): Promise<ChatResult> {
  if (!text.trim()) return notAsked;
  const address = await addressOf(visit, conversation);
  if (address.kind !== 'ok') return address;
  const body = {
    body: text,
    client_key: clientKey || undefined,
    reply_to: aboveZero(replyToId),
    quoted_text: quotedText?.trim() || undefined,
    ...address.value,
  };
  const question = { body, keepalive: outlivesItsPage(text) };
  return orBlocked(visit, conversation, await act(visit, 'send', question, doneOrCreated));
}

/** Gives the id of its message: 0 when the server took it without naming one. */
export async function sendKind(
  visit: AccountVisit,
  conversation: ConversationId,
  outgoing: OutgoingKind,
): Promise<ChatResult<number>> {
  const address = await addressOf(visit, conversation);
  if (address.kind !== 'ok') return address;
  const body = {
    kind: outgoing.kind,
    body: outgoing.body,
    client_key: outgoing.clientKey || undefined,
    latitude: outgoing.latitude,
    longitude: outgoing.longitude,
    for_seconds: aboveZero(outgoing.forSeconds),
    ...address.value,
  };
  const result = await writeToChat(visit, 'send', { body }, doneOrCreated);
  if (result.kind !== 'ok') return orBlocked(visit, conversation, result);
  const message = readObject(result.value.message) ?? result.value;
  return { kind: 'ok', value: readInt(message.id) ?? 0 };
}

export async function edit(visit: AccountVisit, messageId: number, text: string): Promise<ChatResult> {
  if (!text.trim()) return notAsked;
  const body = { message_id: messageId, body: text };
  return act(visit, 'edit', { body, keepalive: outlivesItsPage(text) });
}

export async function forward(
  visit: AccountVisit,
  to: ConversationId,
  messageId: number,
  clientKey: string,
): Promise<ChatResult> {
  if (messageId <= 0) return notAsked;
  const address = await addressOf(visit, to);
  if (address.kind !== 'ok') return address;
  const body = { message_id: messageId, client_key: clientKey || undefined, ...address.value };
  return orBlocked(visit, to, await act(visit, 'forward', { body }, doneOrCreated));
}

/** Gives the reason for a refusal where the server has none of its own. */
function orBlocked<T>(visit: AccountVisit, to: ConversationId, result: ChatResult<T>): ChatResult<T> {
  const mayBeForThat = result.kind === 'refused' && result.why !== 'restricted';
  return mayBeForThat && isClosedByABlock(visit, to) ? { kind: 'refused', why: 'theyAreBlocked' } : result;
}

/** Whoever closes the app at once has sent it all the same. A longer text would have no room among last words. */
const outlivesItsPage = (text: string) => text.length <= longestText;

const aboveZero = (value?: number | null) => (value && value > 0 ? value : undefined);

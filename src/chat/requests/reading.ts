/*
 * Asks the server for messages of a conversation, either its history or the stretch around one
 * message. Both requests go to 'history' and differ in their bodies and in what is read from the
 * answer. On the way to the caller the messages pass through rememberFaces, which tells the shared
 * picture store about their senders and hands the same array on.
 */
import { PersonPictureStore } from '../../account/pictures/PersonPictureStore.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { type ChatMessage, readChatMessages } from '../../messages/ChatMessage.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { readOnce } from '../../network/readOnce.ts';
import { readFromChat } from './askTheChat.ts';
import { scopeParams } from './scopeParams.ts';

/** A stretch of a conversation around one message. */
export interface ChatWindow {
  readonly messages: readonly ChatMessage[];
  /** The conversation goes on after it. */
  readonly hasNewer: boolean;
  readonly foundAskedFor: boolean;
}

/**
 * Made once when the module loads and shared by the calls of history, whereas windowAround makes a
 * new reader for each call.
 */
const readLatest = readOnce((data) => rememberFaces(messagesIn(data)));

export function history(visit: AccountVisit, conversation: ConversationId, peek: boolean) {
  const body = { ...(peek && { peek }), ...scopeParams(conversation) };
  return readFromChat(visit, 'history', { body }, readLatest);
}

export function windowAround(visit: AccountVisit, conversation: ConversationId, messageId: number) {
  // An id of 0 or less leaves around_id out, so the request then names the conversation alone.
  const body = { ...(messageId > 0 && { around_id: messageId }), ...scopeParams(conversation) };
  return readFromChat<ChatWindow>(visit, 'history', { body }, (data) => ({
    messages: rememberFaces(messagesIn(data)),
    hasNewer: data.has_newer === true,
    foundAskedFor: data.found_asked_for === true,
  }));
}

export function messagesIn(data: JsonObject): ChatMessage[] {
  return readChatMessages(data.messages);
}

/** Each message tells in passing when its sender's picture changed last, in seconds. */
function rememberFaces(messages: ChatMessage[]): ChatMessage[] {
  for (const { senderId, avatarVersion } of messages) {
    // The store is given milliseconds: a version of 1700 arrives as 1700000. Messages without a
    // sender id are passed over.
    if (senderId) PersonPictureStore.instance.movedTo(senderId, avatarVersion * 1000);
  }
  return messages;
}

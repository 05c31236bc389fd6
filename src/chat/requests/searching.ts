/*
 * Looks things up in the chat: messages by their words, shared media by kind, a group, and what
 * there is to say about a conversation. Each function builds a body, sends it through
 * askTheChat.ts and names the reader that turns the answer into typed values. Searches and media
 * go through readWhatThereIs, the two lookups of a single thing through readFromChat.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readChatAbout } from '../../messages/ChatAbout.ts';
import { type ConversationId, keyIdOf } from '../../messages/ConversationId.ts';
import { readFoundMessage } from '../../messages/FoundMessage.ts';
import { readChatGroup } from '../ChatGroup.ts';
import { readEach, readFromChat, readWhatThereIs } from './askTheChat.ts';
import { messagesIn } from './reading.ts';
import { oneSystemThread, scopeParams } from './scopeParams.ts';

export type SharedKind = 'pictures' | 'videos' | 'files' | 'links' | 'voice';

export function searchMessages(visit: AccountVisit, conversation: ConversationId, q: string) {
  return readWhatThereIs(visit, 'search', { body: { q, ...scopeParams(conversation) } }, messagesIn);
}

/**
 * Names no conversation, so oneSystemThread is added here by hand; elsewhere scopeParams brings it
 * along when the peer is 'system'.
 */
export function searchEverywhere(visit: AccountVisit, q: string) {
  return readWhatThereIs(visit, 'search-everywhere', { body: { q, ...oneSystemThread } }, (data) =>
    readEach(data.messages, readFoundMessage),
  );
}

export function sharedMedia(visit: AccountVisit, conversation: ConversationId, kind: SharedKind) {
  return readWhatThereIs(visit, 'shared-media', { body: { kind, ...scopeParams(conversation) } }, messagesIn);
}

export function chatGroup(visit: AccountVisit, conversation: ConversationId) {
  const { scope } = conversation;
  // Just channels and groups have a key to send as their room. For a private chat, a team or a
  // branch the scope goes out with an empty room.
  const room = scope === 'channel' || scope === 'group' ? keyIdOf(conversation) : '';
  return readFromChat(visit, 'group', { body: { scope, room } }, readChatGroup);
}

export function chatAbout(visit: AccountVisit, conversation: ConversationId) {
  return readFromChat(visit, 'about', { body: scopeParams(conversation) }, readChatAbout);
}

/*
 * Looks up people for the chat and sets or lifts a block on them. Lists pass through `cardsIn`,
 * which leaves out cards that can't be read.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { type PeerCard, readPeerCard } from '../../messages/PeerCard.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import type { ChatResult } from '../ChatResult.ts';
import { notAsked, onceMore, readEach, readFromChat, readWhatThereIs } from './askTheChat.ts';

export function searchRecipients(visit: AccountVisit, query: string) {
  return readFromChat(visit, 'recipients', { body: { q: query.trim() } }, cardsIn);
}

export function blockedUsers(visit: AccountVisit) {
  return readFromChat(visit, 'blocked', {}, cardsIn);
}

export async function peerProfile(visit: AccountVisit, user_id: number): Promise<ChatResult<PeerCard>> {
  if (user_id <= 0) return notAsked;
  return readFromChat(visit, 'peer', { body: { user_id } }, (data) => readPeerCard(data.profile));
}

/**
 * The reader returns undefined on purpose: null would mean an unreadable answer, and so turn a
 * block that was set into a failure. An id of 0 or less sends nothing.
 */
export async function setBlock(
  visit: AccountVisit,
  path: 'block' | 'unblock',
  user_id: number,
): Promise<ChatResult> {
  return user_id > 0
    ? readWhatThereIs(visit, path, { ...onceMore, body: { user_id } }, () => undefined)
    : notAsked;
}

const cardsIn = (data: JsonObject): PeerCard[] => readEach(data.users, readPeerCard);

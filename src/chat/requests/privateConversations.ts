/*
 * Fetches the list of private conversations, and pins or clears one of them. Clearing also empties
 * the local cache, so that the screen and the server agree.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { InFlight } from '../../network/InFlight.ts';
import { readOnce } from '../../network/readOnce.ts';
import { ChatCache } from '../ChatCache.ts';
import type { ChatResult } from '../ChatResult.ts';
import { type PrivateConversation, readPrivateConversations } from '../PrivateConversation.ts';
import { act, onceMore, readFromChat } from './askTheChat.ts';
import { oneSystemThread, type Peer, peerParams } from './scopeParams.ts';

/**
 * One for each visit, so an account never joins a request made for another.
 */
const listsUnderWay = perVisit(() => new InFlight<ChatResult<readonly PrivateConversation[]>>());

const readList = readOnce((data) => readPrivateConversations(data.conversations));

/** Several polls want this list; one request at a time serves them all. */
export function conversations(visit: AccountVisit) {
  return listsUnderWay(visit).share('list', () =>
    readFromChat(visit, 'conversations', { body: oneSystemThread }, readList),
  );
}

export function pinConversation(visit: AccountVisit, peer: Peer, pinned: boolean) {
  return act(visit, 'pin-conversation', { ...onceMore, body: { ...peerParams(peer), pinned } });
}

export async function clearConversation(visit: AccountVisit, peer: Peer, bothSides: boolean) {
  // `both_sides` is forced to false for the system thread, whatever the caller passes.
  const body = { scope: 'private', ...peerParams(peer), both_sides: bothSides && peer !== 'system' };
  // No retries are asked for. After a failure, even one where the clearing may have arrived, the
  // cached messages are left as they were.
  const result = await act(visit, 'clear', { body });
  // Or the deleted messages would show again when the conversation is next opened.
  if (result.kind === 'ok') ChatCache.of(visit).write({ scope: 'private', peer }, []);
  return result;
}

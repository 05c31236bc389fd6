import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import type { ChatResult } from '../ChatResult.ts';
import { TeamAndBranch } from '../TeamAndBranch.ts';
import { scopeParams } from './scopeParams.ts';

/**
 * The keys that name a conversation to which something is sent, once it is certain that they still mean that one: a request
 * says only "the team", and whoever was written to may be another one by now. A call for help goes without asking.
 */
export async function addressOf(
  visit: AccountVisit,
  conversation: ConversationId,
): Promise<ChatResult<JsonObject>> {
  const isTheirs = await TeamAndBranch.of(visit).isTheirs(conversation);
  if (isTheirs === 'unsure') return { kind: 'offline' };
  if (isTheirs === 'no') return { kind: 'refused', why: 'notTheirs' };
  return { kind: 'ok', value: scopeParams(conversation) };
}

import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import type { ChatResult } from '../ChatResult.ts';
import { TeamAndBranch } from '../TeamAndBranch.ts';
import { scopeParams } from './scopeParams.ts';

/** The keys that name a conversation to which something is sent, once it is certain that they still mean that one. */
export async function addressOf(
  visit: AccountVisit,
  conversation: ConversationId,
): Promise<ChatResult<JsonObject>> {
  const isTheirs = await TeamAndBranch.of(visit).isTheirs(conversation);
  if (isTheirs === 'unsure') return { kind: 'offline' };
  if (isTheirs === 'no') return { kind: 'refused', why: 'notTheirs' };
  return { kind: 'ok', value: scopeParams(conversation) };
}

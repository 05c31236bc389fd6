/*
 * Hands each stored unsent record to the outbox of its conversation, then flushes what else waits,
 * without awaiting the outcome.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { TeamAndBranch } from '../TeamAndBranch.ts';
import { WaitingToSend } from '../WaitingToSend.ts';
import { Outbox } from './Outbox.ts';
import { UnsentStore } from './UnsentStore.ts';

/** Sends what the account left unsent. */
export function resumeUnsent(visit: AccountVisit): void {
  for (const unsent of UnsentStore.of(visit).takeWhatWasLeft()) {
    const { conversation } = unsent;
    // Without a name the stored team or branch can't be told apart, so the account's present one
    // is used.
    const isNameless =
      (conversation.scope === 'team' || conversation.scope === 'branch') && !conversation.name;
    // Stored by an earlier version of the app.
    const whose = isNameless ? TeamAndBranch.of(visit).conversation(conversation.scope) : conversation;
    Outbox.of(visit, whose).resume(unsent);
  }
  void WaitingToSend.of(visit).flush();
}

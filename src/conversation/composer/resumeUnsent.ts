/*
 * Hands each left item to the outbox of its own conversation, then starts sending what waits,
 * without holding up the caller.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { Outbox } from './Outbox.ts';
import { UnsentStore } from './UnsentStore.ts';

/** Sends what the account left unsent. */
export function resumeUnsent(visit: AccountVisit): void {
  for (const unsent of UnsentStore.of(visit).takeWhatWasLeft()) {
    Outbox.of(visit, unsent.conversation).resume(unsent);
  }
  void WaitingToSend.of(visit).flush();
}

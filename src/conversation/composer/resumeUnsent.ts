import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { WaitingToSend } from '../../chat/WaitingToSend.ts';
import { Outbox } from './Outbox.ts';
import { UnsentStore } from './UnsentStore.ts';

/** Sends what the account left unsent, and stands in for its other windows in case they close. */
export function resumeUnsent(visit: AccountVisit): void {
  const store = UnsentStore.of(visit);
  const flush = () => void WaitingToSend.of(visit).flush();
  const takeOver = () => {
    for (const unsent of store.takeOver()) Outbox.of(visit, unsent.conversation).resume(unsent);
  };
  // A flush finds out which ones are settled.
  visit.add(store.elsewhere.subscribe((what) => (what === 'written' ? takeOver() : flush())));
  takeOver();
  flush();
}

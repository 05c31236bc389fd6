import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { SteadyPoll } from '../network/SteadyPoll.ts';
import { ChatUnreadStore } from './ChatUnreadStore.ts';
import { WaitingToSend } from './WaitingToSend.ts';

/**
 * Keeps the unread counts fresh. An answer also shows that the network is back, with no conversation open. What waits of
 * somebody who may not chat any more is tried all the same, so that they hear of it.
 */
export function pollUnreadChat(visit: AccountVisit): void {
  const round = async () => {
    if ((await ChatUnreadStore.of(visit).refresh()) !== 'failed') await WaitingToSend.of(visit).flush();
  };
  new SteadyPoll({ every: 8_000, atStart: true, round }).startFor(visit);
}

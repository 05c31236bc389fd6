import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { CustomerCallService } from '../calls/CustomerCallService.ts';
import { SteadyPoll } from '../network/SteadyPoll.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

const looksEvery = 15_000;

/**
 * Somebody whose session the server has ended is signed out, also while they touch nothing, but not while the channel has
 * their call for help.
 */
export function watchTheSession(visit: AccountVisit, store: SharedPrefsStorageService): void {
  const calls = new CustomerCallService();
  const round = async () => {
    const isOver = (await calls.sessionRevoked()) && !(await handedToTheAccount.all.isCarried());
    if (isOver && !visit.isOver) {
      await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
    }
  };
  new SteadyPoll({ every: looksEvery, round, atStart: false }).startFor(visit);
}

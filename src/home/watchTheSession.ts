import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { CustomerCallService } from '../calls/CustomerCallService.ts';
import { SteadyPoll } from '../network/SteadyPoll.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

const looksEvery = 15_000;

/** Somebody whose session the server has ended is signed out, also while they touch nothing. */
export function watchTheSession(visit: AccountVisit, store: SharedPrefsStorageService): void {
  const calls = new CustomerCallService();
  const round = async () => {
    if ((await calls.sessionRevoked()) && !visit.isOver) {
      await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
    }
  };
  new SteadyPoll({ every: looksEvery, round, atStart: false }).startFor(visit);
}

import {
  distinctUntilChanged,
  exhaustMap,
  filter,
  merge,
  type Subscription,
  skip,
  startWith,
  timer,
} from 'rxjs';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { SessionState } from '../account/SessionState.ts';
import { TrustRenewal } from '../account/trust/TrustRenewal.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

const looksEvery = 2_000;
/** By then whoever opens the app to talk is on their channel. */
const theStartTakes = 10_000;

/** Whoever was asked to have their server checked goes on by themselves once that is no longer needed. */
export function keepTheTrust(store: SharedPrefsStorageService): Subscription {
  const needsNewProof = () => BootstrapRouteGuard.needsNewProof(store);
  return merge(timer(looksEvery, looksEvery), Connectivity.changes)
    .pipe(
      exhaustMap(async () => {
        // A proof that still holds can wait.
        if (!BootstrapRouteGuard.hasTrustedActiveBootstrap(store) || performance.now() > theStartTakes)
          await getIt.get(TrustRenewal).renewWhenDue();
        return needsNewProof();
      }),
      startWith(needsNewProof()),
      distinctUntilChanged(),
      skip(1),
      filter((isNeeded) => !isNeeded),
    )
    .subscribe(() => SessionState.instance.next());
}

import { filter, interval, type Subscription } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { SessionState } from '../../account/SessionState.ts';
import { turnOf } from '../../calls/interruptions/turnOf.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const looksEvery = 2_000;

/** Once the server's proof has run out, no request leaves any more: the guard then leads to a new proof. */
export function watchTheTrust(store: SharedPrefsStorageService): Subscription {
  return interval(looksEvery)
    .pipe(filter(() => !BootstrapRouteGuard.hasTrustedActiveBootstrap(store) && turnOf('newProof') === 'now'))
    .subscribe(() => SessionState.instance.next());
}

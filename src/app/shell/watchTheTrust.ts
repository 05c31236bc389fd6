import { filter, interval, type Subscription } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { SessionState } from '../../account/SessionState.ts';
import { turnOf } from '../../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const looksEvery = 2_000;

/** Once the server's proof has run out, no request leaves any more: the guard then leads to a new proof. */
export function watchTheTrust(store: SharedPrefsStorageService): Subscription {
  return interval(looksEvery)
    .pipe(
      filter(() => !BootstrapRouteGuard.hasTrustedActiveBootstrap(store)),
      filter(() => turnOf('newProof') === 'now' || nothingGoesOnWithoutIt()),
    )
    .subscribe(() => SessionState.instance.next());
}

/** A lost connection needs a request to come back, and an SOS on it would wait for its own end. Lost sound needs none. */
const nothingGoesOnWithoutIt = () =>
  getIt.get(SocketBloc).channelLink.value === 'reconnecting' &&
  getIt.get(SocketRepository).socketId === null &&
  Connectivity.current() !== 'none';

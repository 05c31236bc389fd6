import { filter, interval, type Subscription } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { SessionState } from '../../account/SessionState.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const looksEvery = 2_000;

/** Once the server's proof has run out, no request leaves any more: the guard then leads to a new proof. */
export function watchTheTrust(store: SharedPrefsStorageService): Subscription {
  return interval(looksEvery)
    .pipe(filter(() => !BootstrapRouteGuard.hasTrustedActiveBootstrap(store) && !mustNotBeInterrupted()))
    .subscribe(() => SessionState.instance.next());
}

/** The channel itself goes on. Nobody loses its page in the middle of their sentence, a call or anybody's SOS. */
function mustNotBeInterrupted(): boolean {
  if (!ActiveCallGuard.instance.canStartCall) return true;
  const { floor, sosCalls } = getIt.get(SocketBloc);
  const { local, status } = floor.value;
  const isTalking = local && (status === 'requesting' || status === 'granted');
  return isTalking || sosCalls.value.length > 0 || getIt.get(SocketRepository).isHeardForSos;
}

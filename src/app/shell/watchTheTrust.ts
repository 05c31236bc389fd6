import { filter, first, interval, type Subscription } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { SessionState } from '../../account/SessionState.ts';
import { turnOf } from '../../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { sayOutLoud } from '../../channel/sayOutLoud.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const looksEvery = 2_000;

/** Once only a person can have the server prove itself, the guard leads them there. */
export function watchTheTrust(store: SharedPrefsStorageService): Subscription {
  const isAsked = interval(looksEvery).pipe(
    filter(() => BootstrapRouteGuard.needsNewProof(store)),
    filter(() => turnOf('newProof') === 'now' || nothingGoesOnWithoutIt()),
  );
  const watch = isAsked.subscribe(() => SessionState.instance.next());
  watch.add(isAsked.pipe(first()).subscribe(() => tellWhoeverIsOnAChannel(store)));
  return watch;
}

/** A lost connection needs a request to come back, and an SOS on it would wait for its own end. Lost sound needs none. */
const nothingGoesOnWithoutIt = () =>
  getIt.get(SocketBloc).channelLink.value === 'reconnecting' &&
  getIt.get(SocketRepository).socketId === null &&
  Connectivity.current() !== 'none';

/** The phone may be in their pocket, and a break of the line would take them off the channel. */
function tellWhoeverIsOnAChannel(store: SharedPrefsStorageService): void {
  if (getIt.get(SocketBloc).channelLink.value === 'notOnAChannel') return;
  void sayOutLoud('address.checkAgainAloud');
  void SystemNotices.instance.askForANewProof();
  SessionState.instance
    .pipe(first(() => !BootstrapRouteGuard.needsNewProof(store)))
    .subscribe(() => void SystemNotices.instance.newProofIsThere());
}

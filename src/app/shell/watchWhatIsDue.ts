import { filter, first, interval, map, type Subscription } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { SessionState } from '../../account/SessionState.ts';
import { turnOf } from '../../calls/interruptions/turnOf.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { sayOutLoud } from '../../channel/sayOutLoud.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';

const looksEvery = 2_000;

/**
 * The server takes nothing more from somebody before they have it prove itself, or choose a new password. The page for
 * that takes the place of all others, so it waits until that ends nothing.
 */
export function watchWhatIsDue(store: SharedPrefsStorageService): Subscription {
  const due = interval(looksEvery).pipe(
    map(() => pageThatIsDue(store)),
    filter((page) => page !== null),
    filter((page) => turnOf('newProof') === 'now' || nothingGoesOnWithoutIt(page)),
  );
  const watch = due.subscribe((page) => void Pages.goTo(page, { replace: true }));
  watch.add(due.pipe(first()).subscribe((page) => tellWhoeverIsOnAChannel(store, page)));
  return watch;
}

function pageThatIsDue(store: SharedPrefsStorageService): '/server_setup' | '/change_password' | null {
  if (BootstrapRouteGuard.needsNewProof(store)) return '/server_setup';
  return store.getBoolValue('must_change_password') ? '/change_password' : null;
}

/**
 * A lost connection needs a request to come back, and an SOS on it would wait for its own end. Lost sound needs none. A
 * new password signs its owner out, and their own SOS doesn't come back after that.
 */
const nothingGoesOnWithoutIt = (page: string) =>
  (page === '/server_setup' || !OwnSos.isUnderWay(getIt.get(SocketBloc).ownSos.value)) &&
  getIt.get(SocketBloc).channelLink.value === 'reconnecting' &&
  getIt.get(SocketRepository).socketId === null &&
  Connectivity.current() !== 'none';

/** The phone may be in their pocket, and a break of the line would take them off the channel. */
function tellWhoeverIsOnAChannel(store: SharedPrefsStorageService, page: string): void {
  if (getIt.get(SocketBloc).channelLink.value === 'notOnAChannel') return;
  if (page === '/change_password') return void sayOutLoud('address.newPasswordAloud');
  void sayOutLoud('address.checkAgainAloud');
  void SystemNotices.instance.askForANewProof();
  SessionState.instance
    .pipe(first(() => !BootstrapRouteGuard.needsNewProof(store)))
    .subscribe(() => void SystemNotices.instance.newProofIsThere());
}

import { debounceTime, filter, merge, type Observable, type Subscription, startWith } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import type { LiveStateChange } from '../../account/LiveStateChange.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { SessionState } from '../../account/SessionState.ts';
import { AccountLiveLink } from '../../channel/live/AccountLiveLink.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { isSignedIn } from './isSignedIn.ts';
import { startEach } from './starting.ts';

type Store = SharedPrefsStorageService;

const refillsSettleWithin = 1_500;

let following: Subscription | undefined;

/** What speaks to the server all the time begins with every session and ends with it, whatever page is open. */
export function followTheSession(store: Store): void {
  following?.unsubscribe();
  following = SessionState.instance
    .pipe(startWith(undefined))
    .subscribe(() =>
      startEach('session', BootstrapRouteGuard.hasRoutableSignedInAccount(store) ? begin(store) : end),
    );
}

const permissions = AppPermissionsController.instance;

const begin = (store: Store) => ({
  permissions() {
    const { changes } = getIt.get('LiveStateService');
    permissions.start(() => askForTheRights(store), store, withoutDoubleRefills(changes));
    return permissions.refresh();
  },
  liveLink: () => AccountLiveLink.instance.start(() => isSignedIn(store)),
  presence: () => appLifecycle.value === 'resumed' && PresenceHeartbeat.instance.onScreen(),
});

const end = {
  permissions: () => permissions.stop(),
  liveLink: () => AccountLiveLink.instance.stop(),
  presence: () => PresenceHeartbeat.instance.stop(),
};

/** Of a network that is back, the device tells at once, and the account's line as soon as it is open again. */
function withoutDoubleRefills(changes: Observable<LiveStateChange>): Observable<LiveStateChange> {
  const isRefill = ({ action }: LiveStateChange) => action === 'refillNeeded';
  return merge(
    changes.pipe(filter((change) => !isRefill(change))),
    changes.pipe(filter(isRefill), debounceTime(refillsSettleWithin)),
  );
}

/** They come with the channels, so that both stay up to date. */
async function askForTheRights(store: Store): Promise<Readonly<Record<string, boolean>>> {
  await getIt.get('ChannelListBloc').loadChannelList();
  return AppPermissions.of(store).snapshot();
}

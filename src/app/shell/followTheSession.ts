import { startWith } from 'rxjs';
import { AppPermissions } from '../../account/AppPermissions.ts';
import { AppPermissionsController } from '../../account/AppPermissionsController.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { SessionState } from '../../account/SessionState.ts';
import { AccountLiveLink } from '../../channel/AccountLiveLink.ts';
import { PresenceHeartbeat } from '../../channel/PresenceHeartbeat.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { isSignedIn } from './isSignedIn.ts';

type Store = SharedPrefsStorageService;

let isFollowing = false;

/** What asks the server all the time must not do so without a session. */
export function followTheSession(store: Store): void {
  if (isFollowing) return;
  isFollowing = true;
  SessionState.instance.pipe(startWith(undefined)).subscribe(() => {
    if (BootstrapRouteGuard.hasRoutableSignedInAccount(store)) begin(store);
    else end();
  });
}

function begin(store: Store): void {
  const { changes } = getIt.get('LiveStateService');
  const permissions = AppPermissionsController.instance;
  permissions.start(() => askForTheRights(store), store, changes);
  void permissions.refresh();
  AccountLiveLink.instance.start(() => isSignedIn(store));
  if (appLifecycle.value === 'resumed') PresenceHeartbeat.instance.onScreen();
}

function end(): void {
  AppPermissionsController.instance.stop();
  AccountLiveLink.instance.stop();
  void PresenceHeartbeat.instance.stop();
}

/** They come with the channels, so that both stay up to date. */
async function askForTheRights(store: Store): Promise<Readonly<Record<string, boolean>>> {
  await getIt.get('ChannelListBloc').loadChannelList();
  return AppPermissions.of(store).snapshot();
}

import { filter, merge, type Observable } from 'rxjs';
import type { LiveStateChange } from '../account/LiveStateChange.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../account/rights/AppPermissionsController.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { onceQuietFor } from '../host/onceQuietFor.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { ChannelListBloc } from './bloc/ChannelListBloc.ts';
import { LiveStateService } from './live/LiveStateService.ts';

const refillsSettleWithin = 1_500;

/** Keeps up with what the account may do, whatever page is open. */
export function followTheRights(visit: AccountVisit, store: SharedPrefsStorageService): Promise<void> {
  const permissions = AppPermissionsController.instance;
  const { changes } = getIt.get(LiveStateService);
  visit.add(() => permissions.stop());
  permissions.start(() => askForTheRights(store), store, withoutDoubleRefills(changes));
  return permissions.refresh();
}

/** Of a network that is back, the device tells at once, and the account's line as soon as it is open again. */
function withoutDoubleRefills(changes: Observable<LiveStateChange>): Observable<LiveStateChange> {
  const isRefill = ({ action }: LiveStateChange) => action === 'refillNeeded';
  return merge(
    changes.pipe(filter((change) => !isRefill(change))),
    changes.pipe(filter(isRefill), onceQuietFor(refillsSettleWithin)),
  );
}

/** They come with the channels, so that both stay up to date. */
async function askForTheRights(store: SharedPrefsStorageService): Promise<Readonly<Record<string, boolean>>> {
  await getIt.get(ChannelListBloc).loadChannelList();
  return AppPermissions.of(store).snapshot();
}

import { AppPermissions } from '../account/rights/AppPermissions.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { sayTheWayInIsClosed } from './sayTheWayInIsClosed.ts';

/** Whether their organisation keeps them off all channels, which they are then told. */
export function isTheWayInClosed(store: SharedPrefsStorageService): boolean {
  const isClosed = !AppPermissions.of(store).channelJoin;
  if (isClosed) sayTheWayInIsClosed();
  return isClosed;
}

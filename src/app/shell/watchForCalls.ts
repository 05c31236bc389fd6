/*
 * For somebody signed in, makes the device reachable and then keeps the app so.
 */
import { Reachability } from '../../alerts/Reachability.ts';
import { CallWatchService } from '../../calls/CallWatchService.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { isSignedIn } from './isSignedIn.ts';

/** So that calls ring also while the app is away. */
export async function watchForCalls(store: SharedPrefsStorageService): Promise<void> {
  if (!(await isSignedIn(store))) return;
  // If this rejects, the step after it is skipped and the caller gets the error.
  await Reachability.instance.makeSureThisDeviceIsReachable();
  await CallWatchService.keepTheAppReachable();
}

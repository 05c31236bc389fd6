/*
 * Boils the app's lifecycle down to one yes or no: two checks can refuse at once, and after them
 * the first value of the stream decides.
 */
import { firstValueFrom, map, NEVER, of, switchMap, timeout, timer } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const settlesIn = 900;
const patience = 180_000;

export const TheRightMomentToAsk = {
  /** True once the app has been on screen undisturbed for a moment, and the question is still wanted. */
  async wait(isWanted: () => boolean, store: SharedPrefsStorageService): Promise<boolean> {
    if (!BootstrapRouteGuard.hasRoutableSignedInAccount(store)) return false;
    if ((await PlatformPermissions.status('notifications')) === 'provisional') return false;
    const moment = appLifecycle.pipe(
      switchMap((state) => {
        if (!isWanted()) return of(false);
        // Each new state makes switchMap drop the running timer, so a pause after 500 ms costs the
        // whole 900 ms again. NEVER leaves the wait open off screen, and isWanted is asked again
        // when the timer ends.
        return state === 'resumed' ? timer(settlesIn).pipe(map(isWanted)) : NEVER;
      }),
      timeout({ first: patience, with: () => of(false) }),
    );
    return firstValueFrom(moment);
  },
};

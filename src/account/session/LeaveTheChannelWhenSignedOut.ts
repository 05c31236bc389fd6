import type { Subscription } from 'rxjs';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { SessionState } from '../SessionState.ts';

let following: Subscription | undefined;

/** Nobody stays on a channel without being signed in. */
export const LeaveTheChannelWhenSignedOut = {
  follow(store: SharedPrefsStorageService, leave: () => void): void {
    LeaveTheChannelWhenSignedOut.stop();
    following = SessionState.instance.subscribe(() => {
      if (!BootstrapRouteGuard.hasRoutableSignedInAccount(store)) leave();
    });
  },

  stop(): void {
    following?.unsubscribe();
    following = undefined;
  },
};

import type { Subscription } from 'rxjs';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { SessionState } from '../SessionState.ts';

let following: Subscription | undefined;

/** Nobody stays on a channel without being signed in, or as the person who was in before. */
export const LeaveTheChannelWhenSignedOut = {
  follow(store: SharedPrefsStorageService, leave: () => void): void {
    LeaveTheChannelWhenSignedOut.stop();
    const whoIsIn = () =>
      BootstrapRouteGuard.hasRoutableSignedInAccount(store)
        ? CustomerAccountScope.activeScopeId(store)
        : null;
    let before = whoIsIn();
    following = SessionState.instance.subscribe(() => {
      const now = whoIsIn();
      if (!now || now !== before) leave();
      before = now;
    });
  },

  stop(): void {
    following?.unsubscribe();
    following = undefined;
  },
};

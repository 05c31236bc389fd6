import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { fullScreenCallsChannel } from '../../host/channels/fullScreenCallsChannel.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';

const askedKey = 'full_screen_calls_asked';

/** The phone's leave to show a call over its lock, which is explained once. A browser has no such setting. */
export const CallsOnALockedPhone = {
  allowed: fullScreenCallsChannel.allowed,
  openTheSetting: fullScreenCallsChannel.ask,

  shouldExplain: async (store: Store): Promise<boolean> =>
    inAndroidHost &&
    BootstrapRouteGuard.hasRoutableSignedInAccount(store) &&
    !store.getBoolValue(askedKey) &&
    !(await CallsOnALockedPhone.allowed()),

  markExplained: (store: Store): Promise<void> => store.setBoolValue(askedKey, true),
};

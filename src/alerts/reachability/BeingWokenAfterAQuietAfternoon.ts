import { batteryLimitsChannel } from '../../host/channels/batteryLimitsChannel.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';

const askedKey = 'battery_limits_asked';

/** The exemption from the phone's battery limits, which is asked for once. A browser has none. */
export const BeingWokenAfterAQuietAfternoon = {
  alreadyAllowed: batteryLimitsChannel.exempt,
  askAgain: batteryLimitsChannel.ask,

  shouldAsk: async (store: Store): Promise<boolean> =>
    inAndroidHost && !store.getBoolValue(askedKey) && !(await batteryLimitsChannel.exempt()),

  async askOnce(store: Store): Promise<boolean> {
    if (!(await BeingWokenAfterAQuietAfternoon.shouldAsk(store))) return false;
    // First, so that it is not put again whatever becomes of it.
    return store.setBoolValue(askedKey, true).then(batteryLimitsChannel.ask, () => false);
  },
};

import { AudioRouteController } from '../../voice/AudioRouteController.ts';

const audio = AudioRouteController.instance;
const turnedOnKey = 'headset_check_turned_mic_on';

/**
 * Has the person speak into their headset for as long as a test lasts. The store knows of it too, as the app may be
 * closed in the middle. All is written at once, so whatever is called last holds.
 */
export const HeadsetMicForATest = {
  async turnOn(): Promise<void> {
    if (audio.headsetMicForBluetooth) return;
    await Promise.all([audio.store?.setBoolValue(turnedOnKey, true), audio.setHeadsetMicForBluetooth(true)]);
  },

  async putBack(): Promise<void> {
    if (!audio.store?.getBoolValue(turnedOnKey)) return;
    await Promise.all([audio.setHeadsetMicForBluetooth(false), audio.store?.removeKey(turnedOnKey)]);
  },
};

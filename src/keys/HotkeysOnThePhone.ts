import { hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { hotkeysRecord } from '../voice/hotkeysRecord.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { VolumeKeysControl } from './VolumeKeysControl.ts';

/** Tells the phone, and its talk service if that runs, which keys are the app's, for when the app is away. */
export const HotkeysOnThePhone = {
  /** Whether the phone took it. */
  remember(store: SharedPrefsStorageService): Promise<boolean> {
    PttSessionServiceController.instance.refreshHotkeyConfiguration();
    return hardwareKeysChannel.rememberHotkeys(hotkeysRecord(store));
  },

  /** Another key counts, or none. */
  async haveChanged(store: SharedPrefsStorageService): Promise<void> {
    await VolumeKeysControl.apply();
    await HotkeysOnThePhone.remember(store);
  },
};

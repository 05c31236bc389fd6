import { hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { hotkeysRecord } from '../voice/hotkeysRecord.ts';

/** Tells the phone which keys are the app's, for when the app is away. */
export const HotkeysOnThePhone = {
  /** Whether the phone took it. */
  remember(store: SharedPrefsStorageService): Promise<boolean> {
    return hardwareKeysChannel.rememberHotkeys(hotkeysRecord(store));
  },
};

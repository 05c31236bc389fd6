import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Tells the phone which keys are the app's, for when the app is away. Not there yet. */
export const HotkeysOnThePhone = {
  async remember(_store: SharedPrefsStorageService): Promise<void> {},
};

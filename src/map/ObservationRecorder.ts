import type { MissedFix } from '../account/session/AccountHooks.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Keeps what helps to find somebody until the server can be told. Not there yet: nothing is kept. */
export const ObservationRecorder = {
  async recordSelfFix(_store: SharedPrefsStorageService, _fix: MissedFix): Promise<void> {},
};

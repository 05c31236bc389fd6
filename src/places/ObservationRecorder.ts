import type { MissedFix } from '../account/session/AccountHooks.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Keeps what helps to find somebody until the server can be told. Not there yet: nothing is kept. */
export const ObservationRecorder = {
  async recordSelfFix(_store: SharedPrefsStorageService, _fix: MissedFix): Promise<void> {},

  /** Sends what was kept for the account. Gives how many the server took. */
  async flush(_store: SharedPrefsStorageService, _accountId: string): Promise<number> {
    return 0;
  },
};

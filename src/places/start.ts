/*
 * Ties the recording of positions to the account: fixes handed over are recorded in the given
 * store, and kept ones are flushed once the account has settled. Each call makes a new recorder,
 * so nothing may rely on the recorder object living on.
 */
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { ObservationRecorder } from './ObservationRecorder.ts';

export const places: SubjectStart = {
  register(store) {
    handedToTheAccount.fill({ keepFixForLater: (fix) => new ObservationRecorder(store).recordSelfFix(fix) });
  },

  accountSettled: { keptObservations: (visit) => new ObservationRecorder(prefs()).flush(visit) },
};

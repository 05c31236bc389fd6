import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { SosCountdownStore } from '../channel/sos/SosCountdownStore.ts';
import { UnfinishedSos } from '../channel/sos/UnfinishedSos.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';

/**
 * Of the account that is in, also a countdown or one that has failed: it goes on, or is told of, only once the app is open.
 * Where none is in, `hadAnSos` is asked.
 */
export function anSosIsStored(): boolean {
  const visit = AccountVisit.current.value;
  if (!visit) return false;
  const countdown = SosCountdownStore.readActive(prefs(), visit.scopeId);
  return countdown !== null || UnfinishedSos.stands(prefs(), visit.scopeId);
}

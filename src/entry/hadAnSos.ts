import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { UnfinishedSos } from '../channel/sos/UnfinishedSos.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Their SOS was on when their page ended, and nobody hears them until they are in again. */
export function hadAnSos(store: SharedPrefsStorageService): boolean {
  const scopeId = !AccountVisit.current.value && CustomerAccountScope.activeScopeId(store);
  const stands = scopeId && UnfinishedSos.read(store, scopeId).stands;
  return !!stands && OwnSos.isOn(stands);
}

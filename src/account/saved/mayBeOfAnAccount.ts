import { readJson, readList } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { storedAccounts } from './storedAccounts.ts';

/** Before something is removed because it is nobody's: a damaged list or record may not cost an account its things. */
export function mayBeOfAnAccount(store: SharedPrefsStorageService, scopeId: string): boolean {
  const accounts = storedAccounts.read(store);
  const isWhole =
    accounts.length > 0 &&
    accounts.length === readList(readJson(store.getStringValue('account_profiles'))).length &&
    accounts.every(({ id, serverId }) => id && serverId);
  const known = accounts.map(({ id, serverId }) => CustomerAccountScope.scopeId(id, serverId));
  return !isWhole || known.includes(scopeId) || scopeId === CustomerAccountScope.activeScopeId(store);
}

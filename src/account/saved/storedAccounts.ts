import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { AccountProfileEntity } from './AccountProfileEntity.ts';
import { AccountProfileModel } from './AccountProfileModel.ts';
import { readStoredList } from './readStoredList.ts';

const storageKey = 'account_profiles';

/** The accounts of this device, of all servers together. */
export const storedAccounts = {
  read: (store: SharedPrefsStorageService): AccountProfileEntity[] =>
    readStoredList(store.getStringValue(storageKey), AccountProfileModel.fromJson),

  /** Beside the one in force there is another with a session. Whoever has signed out is pushed nothing any more. */
  areSeveral: (store: SharedPrefsStorageService): boolean =>
    storedAccounts.read(store).some(({ id, serverId }) => {
      const scopeId = CustomerAccountScope.scopeId(id, serverId);
      const isSet = (key: PlainKey) => store.getBoolValue(CustomerAccountScope.scopedKey(key, scopeId));
      return (
        scopeId !== CustomerAccountScope.activeScopeId(store) &&
        (isSet('api_session_present') || isSet('api_refresh_session_present'))
      );
    }),

  write: (store: SharedPrefsStorageService, accounts: readonly AccountProfileEntity[]): Promise<void> =>
    store.setStringValue(storageKey, JSON.stringify(accounts.map(AccountProfileModel.toJson))),
};

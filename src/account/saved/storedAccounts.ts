import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { AccountProfileEntity } from './AccountProfileEntity.ts';
import { AccountProfileModel } from './AccountProfileModel.ts';
import { readStoredList } from './readStoredList.ts';

const storageKey = 'account_profiles';

/** The accounts of this device, of all servers together. */
export const storedAccounts = {
  read: (store: SharedPrefsStorageService): AccountProfileEntity[] =>
    readStoredList(store.getStringValue(storageKey), AccountProfileModel.fromJson),

  areSeveral: (store: SharedPrefsStorageService): boolean => storedAccounts.read(store).length > 1,

  write: (store: SharedPrefsStorageService, accounts: readonly AccountProfileEntity[]): Promise<void> =>
    store.setStringValue(storageKey, JSON.stringify(accounts.map(AccountProfileModel.toJson))),
};

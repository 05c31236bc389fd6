import { storedAccounts } from '../../account/saved/storedAccounts.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';

/**
 * A push names no account, and the server of one that was put away goes on pushing numbers of its own. Marked as
 * answered here, such a number would silence whatever this account's server gives it to.
 */
export function isOfThisAccount(isHeldByItsServer: boolean | null, store: Store): boolean {
  return isHeldByItsServer ?? !storedAccounts.areSeveral(store);
}

import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountProfileEntity } from './AccountProfileEntity.ts';
import { storedAccounts } from './storedAccounts.ts';

/** No guest comes back: the next visit is a new account. */
export async function forgetGuests(store: SharedPrefsStorageService): Promise<void> {
  const inForce = CustomerAccountScope.activeAccountId(store);
  const accounts = storedAccounts.read(store);
  const left = accounts.filter((one) => !AccountProfileEntity.isGuest(one) || one.id === inForce);
  if (left.length < accounts.length) await storedAccounts.write(store, left);
}

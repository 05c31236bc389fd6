import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountLocalDataSource } from './AccountLocalDataSource.ts';
import { AccountProfileEntity } from './AccountProfileEntity.ts';
import { storedAccounts } from './storedAccounts.ts';

/**
 * No guest comes back: the next visit is a new account. What they received goes with them, and nobody waits for that: a
 * database that can't be opened would keep the next account out.
 */
export function forgetGuests(store: SharedPrefsStorageService): void {
  const inForce = CustomerAccountScope.activeAccountId(store);
  const gone = storedAccounts
    .read(store)
    .filter((one) => AccountProfileEntity.isGuest(one) && one.id !== inForce);
  for (const { id, serverId } of gone)
    void quietly(() => getIt.get(AccountLocalDataSource).deleteAccount(id, serverId));
}

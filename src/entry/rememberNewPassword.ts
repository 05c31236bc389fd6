import { AccountLocalDataSource } from '../account/saved/AccountLocalDataSource.ts';
import { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import { getIt } from '../services.ts';

/** Where the old password was remembered, the new one is. */
export async function rememberNewPassword(password: string): Promise<void> {
  const account = getIt.get(AccountLocalDataSource).getActiveAccount();
  if (!account?.loginEmail) return;
  for (const address of AccountProfileEntity.addresses(account)) {
    await getIt.get(SavedLoginStore).updatePasswordForHost(address, password, account.loginEmail);
  }
}

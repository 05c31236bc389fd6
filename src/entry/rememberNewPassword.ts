import { AccountLocalDataSource } from '../account/saved/AccountLocalDataSource.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import { ServerProfileLocalDataSource } from '../account/servers/ServerProfileLocalDataSource.ts';
import { getIt } from '../services.ts';

/** Where the old password was remembered, the new one is. */
export async function rememberNewPassword(password: string): Promise<void> {
  const server = getIt.get(ServerProfileLocalDataSource).getActiveServer();
  const identifier = getIt.get(AccountLocalDataSource).getActiveAccount()?.loginEmail;
  if (server && identifier) {
    await getIt.get(SavedLoginStore).updatePasswordForHost(server.baseUrl, password, identifier);
  }
}

import type { SwitchAccountParams, SwitchServerParams } from '../../account/accountUseCases.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { BaseUseCase } from '../../account/failure.ts';
import { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { leftASession } from '../../account/saved/leftASession.ts';
import { storedAccounts } from '../../account/saved/storedAccounts.ts';
import type { ServerProfileEntity } from '../../account/servers/ServerProfileEntity.ts';
import { beginVisit } from '../../account/visit/beginVisit.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

interface Switches {
  switchServer: BaseUseCase<SwitchServerParams, true>;
  switchAccount: BaseUseCase<SwitchAccountParams, true>;
}

/** Somebody whose session on this device goes on while another account is being added. */
export const SignedInAccount = {
  /**
   * Whoever is in; otherwise the one who was in last on another server, or anybody who left a session here. So they
   * are found even after the app was closed in the middle of adding an account.
   */
  find(
    store: SharedPrefsStorageService,
    servers: readonly ServerProfileEntity[],
  ): AccountProfileEntity | null {
    const activeId = CustomerAccountScope.activeServerId(store);
    const others = servers
      .filter(({ id }) => id !== activeId)
      .toSorted((a, b) => Number(b.lastUsedAt) - Number(a.lastUsedAt))
      .map(({ id }) => id);
    const accounts = storedAccounts.read(store).filter(AccountProfileEntity.canEnterApp);
    for (const serverId of BootstrapRouteGuard.hasRoutableSignedInAccount(store) ? [activeId] : others) {
      const id = CustomerAccountScope.ownActiveAccountId(store, serverId);
      const account = accounts.find((one) => one.id === id && one.serverId === serverId);
      if (account) return account;
    }
    return accounts.find((account) => leftASession(store, account)) ?? null;
  },

  /** Those who left a session on another server than the one in force. */
  elsewhere(store: SharedPrefsStorageService): AccountProfileEntity[] {
    const here = CustomerAccountScope.activeServerId(store);
    return storedAccounts
      .read(store)
      .filter(
        (one) => one.serverId !== here && AccountProfileEntity.canEnterApp(one) && leftASession(store, one),
      );
  },

  /** Who was in when this server was last in force, and has not signed out. */
  lastOn(store: SharedPrefsStorageService, serverId: string): AccountProfileEntity | null {
    const id = CustomerAccountScope.ownActiveAccountId(store, serverId);
    const account = storedAccounts.read(store).find((one) => one.id === id && one.serverId === serverId);
    return account && AccountProfileEntity.canEnterApp(account) ? account : null;
  },

  /** Puts their server and their session in force again. What keeps it from working comes back in words. */
  async goBackTo(
    { id, serverId }: AccountProfileEntity,
    store: SharedPrefsStorageService,
    { switchServer, switchAccount }: Switches,
  ): Promise<string | null> {
    if (CustomerAccountScope.activeServerId(store) !== serverId) {
      const switched = await switchServer.execute({ serverId });
      if (!switched.ok) return switched.failure.message;
    }
    if (CustomerAccountScope.activeAccountId(store) !== id) {
      const switched = await switchAccount.execute({ accountId: id });
      if (!switched.ok) return switched.failure.message;
    }
    if (!BootstrapRouteGuard.hasRoutableSignedInAccount(store)) {
      await Promise.all([
        store.setBoolValue('is_user_login', true),
        store.setStringValue('auth_mode', 'logged_in'),
      ]);
    }
    await beginVisit(store);
    return null;
  },
};

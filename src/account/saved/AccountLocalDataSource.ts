import { quietly } from '../../network/quietly.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountStateError } from '../session/AccountParts.ts';
import { forgetTheAccount } from '../whenAnAccountLeaves.ts';
import type { AccountProfileEntity } from './AccountProfileEntity.ts';
import { storedAccounts } from './storedAccounts.ts';

/** What the local database does when an account signs out or goes. */
export interface LocalAccountData {
  logoutAccount(accountId: string): Promise<void>;
  deleteAccount(accountId: string): Promise<void>;
}

/** The accounts of this device, and which of them is in force. */
export class AccountLocalDataSource {
  private readonly store: SharedPrefsStorageService;
  private readonly localData: LocalAccountData | null;

  constructor(store: SharedPrefsStorageService, localData: LocalAccountData | null = null) {
    this.store = store;
    this.localData = localData;
  }

  /** Those of the active server. */
  getAccounts(): AccountProfileEntity[] {
    return storedAccounts.read(this.store).filter(({ serverId }) => serverId === this.serverId);
  }

  getActiveAccount(): AccountProfileEntity | null {
    const id = CustomerAccountScope.activeAccountId(this.store);
    return this.getAccounts().find((account) => account.id === id) ?? null;
  }

  async saveAccount(account: AccountProfileEntity): Promise<void> {
    const accounts = storedAccounts.read(this.store);
    const place = accounts.findIndex((one) => isSame(one, account));
    if (place < 0) accounts.push(account);
    else accounts[place] = account;
    await storedAccounts.write(this.store, accounts);
  }

  /**
   * An account without a token comes back with the session that it had on this device. Nothing of the account before
   * it stays in force, whether the next one brings something in its place or not.
   */
  setActiveAccount(account: AccountProfileEntity): Promise<void> {
    return CustomerAccountScope.oneChangeAtATime(this.store, () => this.putInForce(account));
  }

  async clearActiveAccount(): Promise<void> {
    await CustomerAccountScope.clearActiveAccountForServer(this.store, this.serverId);
    await CustomerAccountScope.clearActiveRuntime(this.store);
    await forgetTheAccount(this.store);
  }

  /** The account stays in the list; its session and everything else it ran on goes. */
  async logoutAccount(id: string): Promise<void> {
    await CustomerAccountScope.clearScopedRuntime(
      this.store,
      CustomerAccountScope.scopeId(id, this.serverId),
    );
    if (CustomerAccountScope.activeAccountId(this.store) === id) await this.clearActiveAccount();
    // A database that can't be opened must not keep anybody signed in.
    await quietly(async () => this.localData?.logoutAccount(id));
  }

  /** The first account left on the server takes the place of the one in force. */
  async deleteAccount(id: string, serverId = this.serverId): Promise<void> {
    const { store } = this;
    const scopeId = CustomerAccountScope.scopeId(id, serverId);
    const left = storedAccounts.read(store).filter((account) => !isSame(account, { id, serverId }));
    await storedAccounts.write(store, left);
    await CustomerAccountScope.clearScopedRuntime(store, scopeId);
    if (CustomerAccountScope.activeScopeId(store) === scopeId) {
      // Cleared first: an account that is merely left would get its copy back.
      await this.clearActiveAccount();
      const next = this.getAccounts()[0];
      if (next) await this.setActiveAccount(next);
    } else if (CustomerAccountScope.ownActiveAccountId(store, serverId) === id) {
      // Otherwise that server would put it in force again.
      await store.removeKey(CustomerAccountScope.activeAccountKeyForServer(serverId));
    }
    await quietly(async () => this.localData?.deleteAccount(id));
  }

  private async putInForce(account: AccountProfileEntity): Promise<void> {
    const { store } = this;
    const { id, serverId, displayName } = account;
    if (serverId !== this.serverId) throw new AccountStateError('Another server is in use now.');
    const token = account.token?.trim();
    const scopeId = CustomerAccountScope.scopeId(id, serverId);
    const isAnother = scopeId !== CustomerAccountScope.activeScopeId(store);
    await this.saveAccount(account);
    if (isAnother) await CustomerAccountScope.putActiveAccountAway(store);
    await CustomerAccountScope.setActiveAccountForServer(store, id, serverId);
    if (isAnother) await CustomerAccountScope.restoreRuntimeFromScope(store, scopeId);
    if (token) await store.setSecureStringValue('api_token', token);
    await store.setStringValue('display_name', displayName);
    await CustomerAccountScope.saveActiveRuntimeToScope(store, scopeId);
    // After a sign-in, more is to be written before anybody looks.
    if (isAnother && !token) await CustomerAccountScope.accountCameBack(store);
  }

  private get serverId(): string {
    return CustomerAccountScope.activeServerId(this.store);
  }
}

type WhichAccount = Pick<AccountProfileEntity, 'id' | 'serverId'>;

function isSame(one: WhichAccount, other: WhichAccount): boolean {
  return one.id === other.id && one.serverId === other.serverId;
}

declare module '../../services.ts' {
  interface ServiceTypes {
    AccountLocalDataSource: AccountLocalDataSource;
  }
}

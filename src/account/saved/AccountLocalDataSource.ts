import { quietly } from '../../network/quietly.ts';
import { removeScope } from '../../storage/removeScope.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountStateError } from '../session/AccountParts.ts';
import type { WhyAnAccountLeaves } from '../visit/AccountLeaving.ts';
import type { WhichAccount } from '../visit/AccountVisit.ts';
import { accountLeaves } from '../visit/accountLeaves.ts';
import { accountCameBack } from '../visit/beginVisit.ts';
import type { AccountProfileEntity } from './AccountProfileEntity.ts';
import { storedAccounts } from './storedAccounts.ts';

/** What the local database does when an account signs out or goes. */
export interface LocalAccountData {
  logoutAccount(account: WhichAccount): Promise<void>;
  deleteAccount(account: WhichAccount): Promise<void>;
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

  clearActiveAccount(why: WhyAnAccountLeaves = 'signedOut'): Promise<void> {
    const { store, serverId } = this;
    const scopeId = CustomerAccountScope.activeScopeId(store);
    return CustomerAccountScope.accountInForceLeaves(store, why, () =>
      Promise.all([
        scopeId && CustomerAccountScope.clearScopedRuntime(store, scopeId),
        CustomerAccountScope.clearActiveAccountForServer(store, serverId),
        CustomerAccountScope.clearActiveRuntime(store),
      ]),
    );
  }

  /** The account stays in the list; its session and everything else it ran on goes. */
  async logoutAccount(id: string): Promise<void> {
    const account = CustomerAccountScope.whichAccount(id, this.serverId);
    if (CustomerAccountScope.activeAccountId(this.store) === id) await this.clearActiveAccount();
    else await CustomerAccountScope.endSessionOutOfForce(this.store, account, 'signedOut');
    // A database that can't be opened must not keep anybody signed in.
    await quietly(async () => this.localData?.logoutAccount(account));
  }

  /** Nothing stays under its scope. The first account left on the server takes the place of the one in force. */
  async deleteAccount(id: string, serverId = this.serverId): Promise<void> {
    const { store } = this;
    const account = CustomerAccountScope.whichAccount(id, serverId);
    const left = storedAccounts.read(store).filter((one) => !isSame(one, { id, serverId }));
    await storedAccounts.write(store, left);
    const wasInForce = CustomerAccountScope.activeScopeId(store) === account.scopeId;
    if (wasInForce) {
      // Cleared first: an account that is merely left would get its copy back.
      await this.clearActiveAccount('removed');
    } else {
      if (CustomerAccountScope.ownActiveAccountId(store, serverId) === id) {
        // Otherwise that server would put it in force again.
        await store.removeKey(CustomerAccountScope.activeAccountKeyForServer(serverId));
      }
      await accountLeaves(store, { ...account, why: 'removed', wasInForce });
    }
    // After the subjects were told, so that what they wrote on their way out goes too.
    await removeScope(store, account.scopeId);
    const next = wasInForce && this.getAccounts()[0];
    if (next) await this.setActiveAccount(next);
    await quietly(async () => this.localData?.deleteAccount(account));
  }

  private async putInForce(account: AccountProfileEntity): Promise<void> {
    const { store } = this;
    const { id, serverId, displayName } = account;
    if (serverId !== this.serverId) throw new AccountStateError('Another server is in use now.');
    const token = account.token?.trim();
    const scopeId = CustomerAccountScope.scopeId(id, serverId);
    const isAnother = scopeId !== CustomerAccountScope.activeScopeId(store);
    if (isAnother) await CustomerAccountScope.putActiveAccountAway(store);
    // At once: a guest who is listed, but not in force, has gone.
    await Promise.all([
      this.saveAccount(account),
      CustomerAccountScope.setActiveAccountForServer(store, id, serverId),
    ]);
    if (isAnother) await CustomerAccountScope.restoreRuntimeFromScope(store, scopeId);
    if (token) await store.setSecureStringValue('api_token', token);
    // The list has the name of the last sign-in or renewal: what has just come back may be newer.
    if (token || !store.hasKey('display_name')) await store.setStringValue('display_name', displayName);
    await CustomerAccountScope.saveActiveRuntimeToScope(store, scopeId);
    // After a sign-in, more is to be written before the screens may read it.
    if (isAnother && !token) await accountCameBack(store);
  }

  private get serverId(): string {
    return CustomerAccountScope.activeServerId(this.store);
  }
}

type Listed = Pick<AccountProfileEntity, 'id' | 'serverId'>;

function isSame(one: Listed, other: Listed): boolean {
  return one.id === other.id && one.serverId === other.serverId;
}

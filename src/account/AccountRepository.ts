import type { AxiosError } from 'axios';
import { quietly } from '../network/quietly.ts';
import { CustomerAccountScope, copyIn, plain } from './CustomerAccountScope.ts';
import type { AccountProfileEntity } from './saved/AccountProfileEntity.ts';
import { type AccountParts, AccountStateError } from './session/AccountParts.ts';
import { ARemovedAccountSignsOut } from './session/ARemovedAccountSignsOut.ts';
import { renewSession } from './session/renewSession.ts';
import { sayGoodbye, sessionInForce } from './session/sayGoodbye.ts';
import {
  type GuestLoginParams,
  type LoginParams,
  type SignupParams,
  signIn,
  signUp,
} from './session/signIn.ts';
import { loadConfig } from './session/whatTheAccountMay.ts';

/** Signing out never waits longer for the server: once for the last reports, once for the goodbye. */
const signingOutWaits = 4_000;

/** The accounts of this device: how they come in, stay in and leave. */
export class AccountRepository {
  private readonly parts: AccountParts;

  constructor(parts: AccountParts) {
    this.parts = parts;
  }

  /** An account that may not enter comes back too, with the reason. */
  login(params: LoginParams): Promise<AccountProfileEntity> {
    const { loginIdentifier, password: secret, activationCode = null, panelCode } = params;
    return signIn(this.parts, {
      ...params,
      category: 'login',
      name: loginIdentifier,
      ask: (device, server) =>
        this.parts.remote.login({ loginIdentifier, secret, activationCode, device, panelCode, server }),
    });
  }

  guestLogin(params: GuestLoginParams): Promise<AccountProfileEntity> {
    return signIn(this.parts, {
      ...params,
      category: 'guest',
      name: 'guest',
      ask: (device, server) => this.parts.remote.guestLogin({ ...params, device, server }),
    });
  }

  /** Asks for an account. */
  signup(params: SignupParams): Promise<AccountProfileEntity> {
    return signUp(this.parts, params);
  }

  /** Null when there is no session that could be renewed. */
  refreshSession(refusedToken?: string, refusal?: AxiosError): Promise<AccountProfileEntity | null> {
    return renewSession(this.parts, refusedToken, refusal);
  }

  async refreshCustomerPolicy(): Promise<void> {
    const token = await this.parts.store.getSecureStringValue('api_token');
    if (token?.trim()) await loadConfig(this.parts);
  }

  /**
   * Before another account may take over: later nothing goes out in the name of the one in force. It stays in force
   * until then.
   */
  makeWay(): Promise<void> {
    return quietly(() => this.parts.hooks.makeWay(), signingOutWaits / 2);
  }

  /** The account stays in the list. Whatever the server says to it, nobody is signed in afterwards. */
  async logoutAccount(id: string): Promise<void> {
    const { store, accounts, hooks } = this.parts;
    if (CustomerAccountScope.activeAccountId(store) === id) {
      // Each has its own time: last words that waited for a hanging report would be said as the next account.
      const logout = { category: 'logout', outcome: 'requested' } as const;
      await quietly(() => hooks.recordAction(logout), signingOutWaits / 2);
      await Promise.all([quietly(() => hooks.noteSignedOut(), signingOutWaits / 2), this.makeWay()]);
      await quietly(async () => sayGoodbye(await sessionInForce(store)), signingOutWaits);
    }
    await accounts.logoutAccount(id);
  }

  /** Of the active server, unless another one is named. */
  async deleteAccount(
    id: string,
    serverId = CustomerAccountScope.activeServerId(this.parts.store),
  ): Promise<void> {
    const { store, accounts, servers, hooks } = this.parts;
    const scopeId = CustomerAccountScope.scopeId(id, serverId);
    const isInForce = scopeId === CustomerAccountScope.activeScopeId(store);
    const own = isInForce ? plain : copyIn(scopeId);
    const removed = {
      token: (await store.getSecureStringValueFresh(own('api_token'))) ?? '',
      panelCode: store.getStringValue(own('active_customer_panel_code')) ?? '',
      baseUrl: servers.getServers().find((server) => server.id === serverId)?.baseUrl ?? '',
      pushToken: await hooks.pushToken(),
    };
    await accounts.deleteAccount(id, serverId);
    void ARemovedAccountSignsOut.tellTheServer(removed);
  }

  async switchAccount(id: string): Promise<void> {
    const { accounts } = this.parts;
    const account = accounts.getAccounts().find((one) => one.id === id);
    if (!account) throw new AccountStateError('Account not found.');
    await accounts.setActiveAccount(account);
  }

  async getAccounts(): Promise<AccountProfileEntity[]> {
    return this.parts.accounts.getAccounts();
  }
}

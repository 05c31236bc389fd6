import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { AccountLocalDataSource } from './AccountLocalDataSource.ts';
import { AccountProfileEntity } from './AccountProfileEntity.ts';
import { AccountProfileModel } from './AccountProfileModel.ts';
import { AppPermissions } from './AppPermissions.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { AccountRepositoryException } from './contract/AccountRepositoryException.ts';
import { CustomerBootstrapConfigModel } from './contract/CustomerBootstrapConfigModel.ts';
import type { CustomerDeviceDescriptorModel } from './contract/CustomerDeviceDescriptorModel.ts';
import type { CustomerLoginResponseModel } from './contract/CustomerLoginResponseModel.ts';
import { GuestVisit } from './GuestVisit.ts';
import type { ServerProfileLocalDataSource } from './ServerProfileLocalDataSource.ts';
import { SessionState } from './SessionState.ts';
import { saveConnectedSystem } from './saveConnectedSystem.ts';
import { type AccountHooks, type AuditedAction, noAccountHooks } from './session/AccountHooks.ts';
import { ARemovedAccountSignsOut } from './session/ARemovedAccountSignsOut.ts';
import type { CustomerAuthRemoteDataSource } from './session/CustomerAuthRemoteDataSource.ts';
import type { CustomerSessionStore } from './session/CustomerSessionStore.ts';
import { oneRenewalAtATime } from './session/oneRenewalAtATime.ts';
import { quietly } from './session/quietly.ts';
import { endsTheSession, SessionRenewal } from './session/SessionRenewal.ts';
import { thisDevice } from './session/thisDevice.ts';
import { whenAnAccountLeaves } from './whenAnAccountLeaves.ts';

/** Where somebody wants to come in. It comes into force with the account, and not before. */
export interface WhichBranch {
  /** The branch's code; empty for a server that has only one branch. */
  panelCode: string;
  /** The server address or panel code as it was typed, tidied. */
  connectionCode: string;
}

export interface LoginParams extends WhichBranch {
  loginIdentifier: string;
  password: string;
  /** Only when the account is used for the first time. */
  activationCode?: string;
}

export interface GuestLoginParams extends WhichBranch {
  displayName: string;
  guestCode: string;
}

export interface SignupParams extends Pick<WhichBranch, 'panelCode'> {
  displayName: string;
  /** The login identifier that the person asks for. */
  contact: string;
  password: string;
}

/** Asked for something that can't be done now. The message can be shown as it is. */
export class AccountStateError extends Error {
  override readonly name = 'AccountStateError';
}

/** Signing out never waits longer for the server: once for the last reports, once for the goodbye. */
const signingOutWaits = 4_000;

/** The accounts of this device: how they come in, stay in and leave. */
export class AccountRepository {
  private readonly store: SharedPrefsStorageService;
  private readonly accounts: AccountLocalDataSource;
  private readonly servers: ServerProfileLocalDataSource;
  private readonly remote: CustomerAuthRemoteDataSource;
  private readonly sessions: CustomerSessionStore;
  private readonly hooks: AccountHooks;

  constructor(parts: {
    store: SharedPrefsStorageService;
    accounts: AccountLocalDataSource;
    servers: ServerProfileLocalDataSource;
    remote: CustomerAuthRemoteDataSource;
    sessions: CustomerSessionStore;
    hooks?: AccountHooks;
  }) {
    this.store = parts.store;
    this.accounts = parts.accounts;
    this.servers = parts.servers;
    this.remote = parts.remote;
    this.sessions = parts.sessions;
    this.hooks = parts.hooks ?? noAccountHooks;
  }

  /** An account that may not enter comes back too, with the reason. It stays in the list. */
  login(params: LoginParams): Promise<AccountProfileEntity> {
    const { loginIdentifier, password: secret, activationCode = null, panelCode, connectionCode } = params;
    return this.signIn('login', params, async (device, server) => {
      const answer = await this.remote.login({ loginIdentifier, secret, activationCode, device, panelCode });
      const host = URL.canParse(server.baseUrl) ? new URL(server.baseUrl).host : null;
      const code = panelCode.trim();
      return {
        answer,
        who: {
          name: loginIdentifier,
          connectionCode: connectionCode.trim() || (host && code ? `${host}/${code}` : null),
          host,
        },
      };
    });
  }

  guestLogin(params: GuestLoginParams): Promise<AccountProfileEntity> {
    return this.signIn('guest', params, async (device) => ({
      answer: await this.remote.guestLogin({ ...params, device }),
      who: { name: 'guest' },
    }));
  }
}

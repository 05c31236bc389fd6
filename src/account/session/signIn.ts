import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import type { CustomerDeviceDescriptorModel } from '../contract/CustomerDeviceDescriptorModel.ts';
import type { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';
import { SessionState } from '../SessionState.ts';
import { AccountProfileEntity } from '../saved/AccountProfileEntity.ts';
import { AccountProfileModel } from '../saved/AccountProfileModel.ts';
import { beginVisit } from '../visit/beginVisit.ts';
import { audit } from './AccountHooks.ts';
import { type AccountParts, AccountStateError, requireServer } from './AccountParts.ts';
import type { ConnectActionCategory, ConnectActionOutcome } from './SessionScopedRequests.ts';
import { thisDevice } from './thisDevice.ts';
import { keepRights, loadConfig } from './whatTheAccountMay.ts';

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

interface WayIn extends WhichBranch {
  category: 'login' | 'guest';
  /** What the account is called if the server has no name for it. */
  name: string;
  ask(device: CustomerDeviceDescriptorModel): Promise<CustomerLoginResponseModel>;
}

/** Comes back with an account that may not enter, too: it stays in the list, with the reason. */
export async function signIn(parts: AccountParts, way: WayIn): Promise<AccountProfileEntity> {
  const { store, accounts, sessions, hooks } = parts;
  const { category } = way;
  const server = requireServer(parts);
  const device = await thisDevice(store);
  const report = reporter(parts, category, device, way);
  const answer = await way.ask(device).catch((error) => {
    const reason = denialReason(error);
    report(reason ? 'denied' : 'failed', reason);
    throw error;
  });
  // The new session is for that server only.
  if (requireServer(parts).id !== server.id) throw new AccountStateError('Another server is in use now.');

  const account = AccountProfileModel.fromCustomerLogin(answer, {
    id: answer.user ? `${server.id}:${answer.user.userId}` : crypto.randomUUID(),
    serverId: server.id,
    name: way.name,
    ...(category === 'login' && whereFrom(server.baseUrl, way)),
  });
  if (!AccountProfileEntity.canEnterApp(account)) {
    await accounts.saveAccount(account);
    report('denied', account.status);
    await clearUnlessSomebodyElseIsIn(parts, account.id);
    if (category === 'login') audit(hooks, { category, outcome: 'denied', reasonCode: account.status });
    return account;
  }
  if (!answer.session) {
    await clearUnlessSomebodyElseIsIn(parts, account.id);
    throw AccountRepositoryException.missingSession(category === 'login' ? 'login' : 'guest sign in');
  }

  await accounts.setActiveAccount(account);
  const write = (key: string, value: string) =>
    CustomerAccountScope.writeForActiveAccount(store, key, value.trim() || null);
  await Promise.all([
    sessions.save(answer.session),
    write('active_customer_panel_code', way.panelCode),
    write('active_connection_code', way.connectionCode),
    keepRights(parts, answer),
  ]);
  GuestVisit.pendingPass = answer.guestPass;
  await loadConfig(parts);
  hooks.startLiveLink();
  if (category === 'login') {
    audit(hooks, { category: 'configRefresh', outcome: 'succeeded', trigger: 'login_bootstrap' });
    audit(hooks, { category, outcome: 'succeeded' });
  } else {
    audit(hooks, { category: 'login', outcome: 'succeeded', trigger: 'guest' });
  }
  report('succeeded');
  hooks.sendPendingReports();
  // Where somebody was in before, this account is in now. A guest's visit waits until they are let in as one.
  if (category === 'login' && !account.mustChangePassword) await beginVisit(store);
  SessionState.instance.next();
  return account;
}

/** Once the request is approved, its owner signs in with the account. */
export async function signUp(parts: AccountParts, params: SignupParams): Promise<AccountProfileEntity> {
  const { store, accounts, remote, hooks } = parts;
  const serverId = requireServer(parts).id;
  const device = await thisDevice(store);
  const report = reporter(parts, 'device_registration', device, params);
  const request = { ...params, secret: params.password, device };
  const answer = await remote.submitDeviceRegistration(request).catch((error) => {
    report('failed');
    throw error;
  });
  const id = `${serverId}:${answer.registrationId}`;
  const name = params.displayName.trim();
  const account = AccountProfileModel.fromCustomerDeviceRegistration(answer, { id, serverId, name });
  await accounts.saveAccount(account);
  report('requested');
  await clearUnlessSomebodyElseIsIn(parts, id);
  audit(hooks, { category: 'deviceRegistration', outcome: 'requested', reasonCode: account.status });
  return account;
}

/** A refusal takes the session of its own account, never that of somebody who is in already. */
async function clearUnlessSomebodyElseIsIn(
  { store, sessions }: AccountParts,
  accountId: string,
): Promise<void> {
  const active = CustomerAccountScope.activeAccountId(store);
  if (active !== null && active !== accountId) return;
  await CustomerAccountScope.accountInForceLeaves(store, 'endedByServer', () => sessions.clear());
}

/** What the account list shows of the way in. */
function whereFrom(baseUrl: string, { panelCode, connectionCode }: WhichBranch) {
  const host = URL.canParse(baseUrl) ? new URL(baseUrl).host : null;
  const code = panelCode.trim();
  return { host, connectionCode: connectionCode.trim() || (host && code ? `${host}/${code}` : null) };
}

/** In the server's words; null for a failure that says nothing about the person or the device. */
function denialReason(error: unknown): string | null {
  const code = error instanceof AccountRepositoryException ? error.code : String(error);
  if (/unreachable|timeout|connection|network/i.test(code)) return null;
  return /pending|approval|device/i.test(code) ? 'device_pending' : 'invalid_credentials';
}

function reporter(
  { remote }: AccountParts,
  category: ConnectActionCategory,
  { deviceFingerprintHash }: CustomerDeviceDescriptorModel,
  { panelCode }: Pick<WhichBranch, 'panelCode'>,
) {
  return (outcome: ConnectActionOutcome, reasonCode: string | null = null): void => {
    void remote.reportConnectAction(category, outcome, { reasonCode, deviceFingerprintHash, panelCode });
  };
}

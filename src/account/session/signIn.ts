import { readUrl } from '../../host/readers.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import type { CustomerDeviceDescriptorModel } from '../contract/CustomerDeviceDescriptorModel.ts';
import type { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';
import { SessionState } from '../SessionState.ts';
import { AccountProfileEntity } from '../saved/AccountProfileEntity.ts';
import { AccountProfileModel } from '../saved/AccountProfileModel.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { beginVisit } from '../visit/beginVisit.ts';
import { audit } from './AccountHooks.ts';
import { type AccountParts, AccountStateError, requireServer } from './AccountParts.ts';
import type { ConnectActionCategory, ConnectActionOutcome } from './SessionScopedRequests.ts';
import { thisDevice } from './thisDevice.ts';
import { keepRights, loadConfig } from './whatTheAccountMay.ts';

/** Where somebody wants to come in. It comes into force with the account, and not before. */
export interface WhichBranch {
  /** The server that the person was shown. Nothing is sent while another one is in force. */
  serverId?: string;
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

export interface SignupParams extends Pick<WhichBranch, 'panelCode' | 'serverId'> {
  displayName: string;
  /** The login identifier that the person asks for. */
  contact: string;
  password: string;
}

interface WayIn extends WhichBranch {
  category: 'login' | 'guest';
  /** What the account is called if the server has no name for it. */
  name: string;
  ask(device: CustomerDeviceDescriptorModel, server: string): Promise<CustomerLoginResponseModel>;
}

/** Comes back with an account that may not enter, too: it stays in the list, with the reason. */
export async function signIn(parts: AccountParts, way: WayIn): Promise<AccountProfileEntity> {
  const { store, accounts, sessions, hooks } = parts;
  const { category } = way;
  const server = serverShown(parts, way);
  const device = await thisDevice(store);
  const report = reporter(parts, server.id, category, device, way);
  const answer = await way.ask(device, server.apiBase).catch((error) => {
    const reason = denialReason(error);
    report(reason ? 'denied' : 'failed', reason);
    throw error;
  });
  // The new session is for that server only.
  serverShown(parts, { serverId: server.id });

  // Until it lets somebody in, a server need not say who they are.
  const unnamed = accounts.getAccounts().find((one) => isUnnamedRecordOf(one, way.name));
  const account = AccountProfileModel.fromCustomerLogin(answer, {
    id: answer.user ? `${server.id}:${answer.user.userId}` : (unnamed?.id ?? crypto.randomUUID()),
    serverId: server.id,
    name: way.name,
    ...(category === 'login' && whereFrom(server.baseUrl, way)),
  });
  if (unnamed && unnamed.id !== account.id) await accounts.deleteAccount(unnamed.id, server.id);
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
  const write = (key: PlainKey, value: string) =>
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
  const { id: serverId, apiBase } = serverShown(parts, params);
  const device = await thisDevice(store);
  const report = reporter(parts, serverId, 'device_registration', device, params);
  const request = { ...params, secret: params.password, device, server: apiBase };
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

function serverShown(parts: AccountParts, { serverId }: Pick<WhichBranch, 'serverId'>) {
  const server = requireServer(parts);
  if ((serverId ?? server.id) !== server.id) throw new AccountStateError('Another server is in use now.');
  return { ...server, apiBase: ActiveCustomerEndpoint.requireTrustedCustomerApiBaseUrl(parts.store) };
}

function isUnnamedRecordOf(account: AccountProfileEntity, loginIdentifier: string): boolean {
  return (
    !account.userId &&
    !AccountProfileEntity.canEnterApp(account) &&
    account.loginEmail?.toLowerCase() === loginIdentifier.toLowerCase()
  );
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
  const host = readUrl(baseUrl)?.host ?? null;
  const code = panelCode.trim();
  return { host, connectionCode: connectionCode.trim() || (host && code ? `${host}/${code}` : null) };
}

/** In the server's words; null for a failure that says nothing about the person or the device. */
function denialReason(error: unknown): string | null {
  if (!(error instanceof AccountRepositoryException)) return null;
  const { code, means } = error;
  // Whoever has tried too often was turned away, too.
  if (means.about === 'nothing' && !/too_many_attempts|guest_code_locked/.test(code)) return null;
  return /pending|approval|device/i.test(code) ? 'device_pending' : 'invalid_credentials';
}

function reporter(
  { store, remote }: AccountParts,
  serverId: string,
  category: ConnectActionCategory,
  { deviceFingerprintHash }: CustomerDeviceDescriptorModel,
  { panelCode }: Pick<WhichBranch, 'panelCode'>,
) {
  return (outcome: ConnectActionOutcome, reasonCode: string | null = null): void => {
    // What happened at one server is nothing to the next.
    if (CustomerAccountScope.activeServerId(store) !== serverId) return;
    void remote.reportConnectAction(category, outcome, { reasonCode, deviceFingerprintHash, panelCode });
  };
}

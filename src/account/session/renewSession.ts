import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import type { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import { AccountProfileEntity } from '../saved/AccountProfileEntity.ts';
import { AccountProfileModel } from '../saved/AccountProfileModel.ts';
import { audit } from './AccountHooks.ts';
import type { AccountParts } from './AccountParts.ts';
import { endsTheSession } from './endsTheSession.ts';
import { GoodRenewals } from './GoodRenewals.ts';
import { oneRenewalAtATime } from './oneRenewalAtATime.ts';
import { keepRights, loadConfig } from './whatTheAccountMay.ts';

/** Null when there is no session that could be renewed. */
export async function renewSession(
  parts: AccountParts,
  refusedToken?: string,
): Promise<AccountProfileEntity | null> {
  const { store, accounts } = parts;
  const account = accounts.getActiveAccount();
  if (!account) return null;
  return oneRenewalAtATime(
    store,
    () => renew(parts, account),
    async () => {
      await store.reload();
      return accounts.getActiveAccount();
    },
    refusedToken,
  );
}

async function renew(
  parts: AccountParts,
  account: AccountProfileEntity,
): Promise<AccountProfileEntity | null> {
  const { store, accounts, remote, sessions, hooks } = parts;
  const scopeId = CustomerAccountScope.scopeId(account.id, account.serverId);
  const isInForce = () => scopeId === CustomerAccountScope.activeScopeId(store);
  const sent = await sessions.refreshToken(scopeId);
  if (!isInForce()) return null;
  let answer: CustomerLoginResponseModel;
  try {
    answer = await remote.refreshSession(sent);
  } catch (error) {
    if (!endsTheSession(error)) throw error;
    const newest = await sessions.refreshToken(scopeId);
    if (newest && newest !== sent) return renew(parts, account);
    if (!GoodRenewals.refusalLooksLikeARace(scopeId)) await endSession(parts, account, scopeId);
    throw error;
  }
  // Its owner has signed out, or in anew, while the server was answering: its answer is for a session that is gone.
  if ((await sessions.refreshToken(scopeId)) !== sent) return isInForce() ? account : null;

  const renewed = AccountProfileModel.fromCustomerLogin(answer, { ...account, name: account.displayName });
  const { session } = answer;
  if (!AccountProfileEntity.canEnterApp(renewed)) {
    await accounts.saveAccount(renewed);
    await endSession(parts, account, scopeId);
    return renewed;
  }
  if (!session) {
    await endSession(parts, account, scopeId);
    throw AccountRepositoryException.missingSession('refresh');
  }
  // In one go. An account that was put away meanwhile finds the session when it comes back.
  const kept = [
    sessions.save({ ...session, refreshToken: session.refreshToken ?? sent }, scopeId),
    accounts.saveAccount(renewed),
  ];
  if (!isInForce()) {
    await Promise.all(kept);
    return renewed;
  }
  const name = CustomerAccountScope.writeForActiveAccount(store, 'display_name', renewed.displayName);
  await Promise.all([...kept, name, keepRights(parts, answer)]);
  // Not waited for: should the server refuse this session too, that request waits for this very renewal.
  void loadConfig(parts);
  hooks.startLiveLink();
  audit(hooks, { category: 'configRefresh', outcome: 'succeeded', trigger: 'session_refresh' });
  hooks.sendPendingReports();
  return renewed;
}

/** The server will not have this session any more. */
async function endSession(
  { store, accounts }: AccountParts,
  { id, serverId }: AccountProfileEntity,
  scopeId: string,
): Promise<void> {
  if (scopeId !== CustomerAccountScope.activeScopeId(store)) {
    return CustomerAccountScope.endSessionOutOfForce(
      store,
      { scopeId, accountId: id, serverId },
      'endedByServer',
    );
  }
  await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
  await accounts.logoutAccount(id);
}

import type { AxiosError } from 'axios';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import type {
  CustomerLoginResponseModel,
  CustomerSessionModel,
} from '../contract/CustomerLoginResponseModel.ts';
import { meanings } from '../contract/Meaning.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';
import { whomItMeans } from '../requests/whomItMeans.ts';
import type { AccountProfileEntity } from '../saved/AccountProfileEntity.ts';
import { AccountProfileModel } from '../saved/AccountProfileModel.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';
import { audit } from './AccountHooks.ts';
import type { AccountParts } from './AccountParts.ts';
import { customerFailure } from './customerAnswers.ts';
import { HowRenewalsWent, type SessionRenewalOutcome } from './HowRenewalsWent.ts';
import { oneRenewalAtATime } from './oneRenewalAtATime.ts';
import { sessionHasRunOut } from './sessionHasRunOut.ts';
import { keepRights, loadConfig } from './whatTheAccountMay.ts';

/** There is no new session, and what that means. */
export class RenewalFailed extends Error {
  override readonly name = 'RenewalFailed';
  readonly outcome: SessionRenewalOutcome;

  constructor(outcome: SessionRenewalOutcome, cause: unknown) {
    super(`The session was not renewed: ${outcome}`, { cause });
    this.outcome = outcome;
  }
}

/** Null when there is no session that could be renewed. Fails with `RenewalFailed`. */
export async function renewSession(
  parts: AccountParts,
  refusedToken?: string,
  refusal?: AxiosError,
): Promise<AccountProfileEntity | null> {
  const { store, accounts } = parts;
  const account = accounts.getActiveAccount();
  if (!account) return null;
  return oneRenewalAtATime(
    store,
    () => renew(parts, account, refusedToken !== undefined, refusal),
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
  wasRefused: boolean,
  refusal?: AxiosError,
): Promise<AccountProfileEntity | null> {
  const { store, accounts, remote, sessions, hooks } = parts;
  const scopeId = CustomerAccountScope.scopeId(account.id, account.serverId);
  const isInForce = () => scopeId === CustomerAccountScope.activeScopeId(store);
  const sent = await sessions.refreshToken(scopeId);
  if (!isInForce()) return null;
  let answer: CustomerLoginResponseModel;
  let session: CustomerSessionModel;
  try {
    // Where no new session would change the refusal, or there is none, as for a guest, that itself says whether it is over.
    if (refusal && (!sent || whomItMeans(refusal) === 'them')) throw customerFailure(refusal);
    answer = await remote.refreshSession(sent);
    session = sessionIn(answer);
  } catch (error) {
    const newest = await sessions.refreshToken(scopeId);
    if (newest && newest !== sent) return renew(parts, account, wasRefused, refusal);
    const outcome = HowRenewalsWent.meaningOf(error, scopeId, {
      hasRunOut: wasRefused || sessionHasRunOut(store),
      isCarried: await hooks.isCarried(),
      isOnTheAir: await hooks.isOnTheAir(),
    });
    if (outcome === 'refused') {
      if (error instanceof AccountRepositoryException && error.means.holds === 'forGood') {
        // A guest is told of the end of their visit.
        if (isInForce() && !GuestVisit.isLive) WhyTheSessionEnded.notRenewed(error);
        // The sign-in also says so to whoever opens the app again.
        if (error.means === meanings.notYetLetIn) await accounts.saveAccount(waitingFor(account, error));
      }
      await endSession(parts, account, scopeId);
    }
    throw new RenewalFailed(outcome, error);
  }
  // Its owner has signed out, or in anew, while the server was answering: its answer is for a session that is gone.
  if ((await sessions.refreshToken(scopeId)) !== sent) return isInForce() ? account : null;

  const renewed = AccountProfileModel.fromCustomerLogin(answer, { ...account, name: account.displayName });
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

/** A yes may also say that the person has yet to be let in again. That is a refusal like any other. */
function sessionIn({ approval, session }: CustomerLoginResponseModel): CustomerSessionModel {
  const { status, reasonCode } = approval;
  if (status !== 'approved') {
    throw AccountRepositoryException.fromCustomerError(
      CustomerErrorClassification.fromApproval(reasonCode, status),
    );
  }
  if (!session) throw AccountRepositoryException.missingSession('refresh');
  return session;
}

const waitingFor = (
  account: AccountProfileEntity,
  { message, code, errorState, userState, retryable, terminal }: AccountRepositoryException,
): AccountProfileEntity => ({
  ...account,
  status: 'pending',
  statusMessage: message,
  reasonCode: code,
  ...{ errorState, userState, retryable, terminal },
  createdAt: new Date(),
});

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

import { BehaviorSubject } from 'rxjs';
import { InFlight } from '../../network/InFlight.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { AccountProfileEntity } from '../saved/AccountProfileEntity.ts';

/**
 * "refused": the person must sign in again. "unreachable": nothing was decided, and nothing has changed.
 */
export type SessionRenewalOutcome = 'renewed' | 'refused' | 'unreachable';

const raceLasts = 30_000;

const running = new InFlight<SessionRenewalOutcome>();
/** By the account's scope id. */
const lastGoodAt = new Map<string, number>();

/** The one door to a renewal: whoever comes while one runs gets its outcome. It never fails. */
export const SessionRenewal = {
  /** Counts the renewals that went well. */
  sessionsCameGood: new BehaviorSubject(0),

  /** Given the token that the server refused, if that is the reason. */
  async renew(refusedToken?: string): Promise<SessionRenewalOutcome> {
    if (!getIt.has('AccountRepository')) return 'unreachable';
    const scopeId = String(CustomerAccountScope.activeScopeId(prefs()));
    return running.share(scopeId, () => renew(scopeId, refusedToken));
  },

  /** A refusal right after a good renewal of the same account is about the token from before it. */
  refusalLooksLikeARace: (scopeId: string): boolean =>
    Date.now() - (lastGoodAt.get(scopeId) ?? Number.NEGATIVE_INFINITY) < raceLasts,
};

async function renew(scopeId: string, refusedToken?: string): Promise<SessionRenewalOutcome> {
  try {
    const account = await getIt.get('AccountRepository').refreshSession(refusedToken);
    if (!account) return 'unreachable';
    if (!AccountProfileEntity.canEnterApp(account)) return 'refused';
    lastGoodAt.set(scopeId, Date.now());
    SessionRenewal.sessionsCameGood.next(SessionRenewal.sessionsCameGood.value + 1);
    return 'renewed';
  } catch (error) {
    const refused = endsTheSession(error) || (error instanceof AccountRepositoryException && error.terminal);
    if (!refused) return 'unreachable';
    return SessionRenewal.refusalLooksLikeARace(scopeId) ? 'renewed' : 'refused';
  }
}

/** What the server says when it will not have this session any more. */
export function endsTheSession(error: unknown): boolean {
  if (!(error instanceof AccountRepositoryException)) return false;
  const { errorState, userState } = error;
  return (
    errorState === 'sessionExpired' ||
    errorState === 'invalidCredentials' ||
    userState === 'signInAgain' ||
    userState === 'accessDisabled'
  );
}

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
let lastGoodAt = Number.NEGATIVE_INFINITY;

/** The one door to a renewal: whoever comes while one runs gets its outcome. It never fails. */
export const SessionRenewal = {
  /** Counts the renewals that went well. */
  sessionsCameGood: new BehaviorSubject(0),

  /** Given the token that the server refused, if that is the reason. */
  async renew(refusedToken?: string): Promise<SessionRenewalOutcome> {
    if (!getIt.has('AccountRepository')) return 'unreachable';
    return running.share(String(CustomerAccountScope.activeScopeId(prefs())), () => renew(refusedToken));
  },

  /** A refusal right after a good renewal is about the token from before it. */
  refusalLooksLikeARace: (): boolean => Date.now() - lastGoodAt < raceLasts,
};

async function renew(refusedToken?: string): Promise<SessionRenewalOutcome> {
  try {
    const account = await getIt.get('AccountRepository').refreshSession(refusedToken);
    if (!account) return 'unreachable';
    if (!AccountProfileEntity.canEnterApp(account)) return 'refused';
    lastGoodAt = Date.now();
    SessionRenewal.sessionsCameGood.next(SessionRenewal.sessionsCameGood.value + 1);
    return 'renewed';
  } catch (error) {
    const refused = endsTheSession(error) || (error instanceof AccountRepositoryException && error.terminal);
    if (!refused) return 'unreachable';
    return SessionRenewal.refusalLooksLikeARace() ? 'renewed' : 'refused';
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

import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';

/**
 * "refused": the person must sign in again. "unreachable": nothing was decided, and nothing has changed, whatever
 * else the server or something in between has answered.
 */
export type SessionRenewalOutcome = 'renewed' | 'refused' | 'unreachable';

const [minute, tenMinutes] = [60_000, 600_000];
const raceLasts = 30_000;
/** Two refusals with a night between them are no minute. */
const longestPause = minute;

interface Past {
  readonly goodAt: number;
  /** The first and the latest refusal since something else came back. */
  readonly refused: { readonly since: number; readonly at: number } | null;
}

const nothingYet: Past = { goodAt: Number.NEGATIVE_INFINITY, refused: null };

/** By the account's scope id. */
const past = new Map<string, Past>();

export const HowRenewalsWent = {
  wentWell(scopeId: string): void {
    past.set(scopeId, { goodAt: Date.now(), refused: null });
  },

  /**
   * What a failure means for the account. Its refusals count from when the session itself has run out, and what may yet
   * change cuts nobody off who calls for help, is in a call or speaks.
   */
  meaningOf(
    error: unknown,
    scopeId: string,
    { hasRunOut, isOnTheAir }: { hasRunOut: boolean; isOnTheAir: boolean },
  ): SessionRenewalOutcome {
    const { goodAt, refused } = past.get(scopeId) ?? nothingYet;
    const now = Date.now();
    const patience = patienceWith(error);
    if (patience === null) {
      past.set(scopeId, { goodAt, refused: null });
      return 'unreachable';
    }
    // Right after a good renewal of the same account, it is about the token from before that.
    if (now - goodAt < raceLasts) return patience ? 'unreachable' : 'renewed';
    if (patience && !hasRunOut && !refused) return 'unreachable';
    const since = refused && now - refused.at <= longestPause ? refused.since : now;
    past.set(scopeId, { goodAt, refused: { since, at: now } });
    return now - since >= patience && !(patience && isOnTheAir) ? 'refused' : 'unreachable';
  },
};

/** For how long the server must refuse to renew until the session is over. Null for what passes by itself. */
function patienceWith(error: unknown): number | null {
  if (!(error instanceof AccountRepositoryException)) return null;
  const { code, errorState, userState, retryable } = error;
  // A gateway with a wrong setting says it to everybody.
  if (code === 'unauthorized') return tenMinutes;
  if (errorState === 'sessionExpired' || errorState === 'invalidCredentials') return 0;
  if (userState === 'signInAgain' || userState === 'accessDisabled') return 0;
  if (userState === 'waitingForApproval') return minute;
  // While a server is being replaced, its gateway may answer anything.
  return retryable ? null : tenMinutes;
}

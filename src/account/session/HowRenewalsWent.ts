import { ago } from '../../host/ago.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { meanings } from '../contract/Meaning.ts';

/**
 * "refused": the person must sign in again. "unreachable": nothing was decided, and nothing has changed, whatever
 * else the server or something in between has answered.
 */
export type SessionRenewalOutcome = 'renewed' | 'refused' | 'unreachable';

const raceLasts = 30_000;
/** Two refusals with a night between them are no minute. The timers of a hidden page run once a minute. */
const longestPause = 90_000;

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
   * What a failure means for the account. Its refusals count from when the session itself has run out. Nobody is signed
   * out whose voice or call for help the channel carries, and by what may yet change, nobody who is in a call either.
   */
  meaningOf(
    error: unknown,
    scopeId: string,
    { hasRunOut, isCarried, isOnTheAir }: { hasRunOut: boolean; isCarried: boolean; isOnTheAir: boolean },
  ): SessionRenewalOutcome {
    const { goodAt, refused } = past.get(scopeId) ?? nothingYet;
    const now = Date.now();
    const means = error instanceof AccountRepositoryException ? error.means : meanings.notNow;
    const { about, endsASessionAfter: patience } = means;
    if (patience === null) {
      past.set(scopeId, { goodAt, refused: null });
      return 'unreachable';
    }
    // Right after a good renewal of the same account, it is about the token from before that.
    if (about === 'theSession' && ago(goodAt) < raceLasts) return 'renewed';
    if (patience && !hasRunOut && !refused) return 'unreachable';
    const since = refused && ago(refused.at) <= longestPause ? refused.since : now;
    past.set(scopeId, { goodAt, refused: { since, at: now } });
    const mustWait = isCarried || (patience > 0 && isOnTheAir);
    return ago(since) >= patience && !mustWait ? 'refused' : 'unreachable';
  },
};

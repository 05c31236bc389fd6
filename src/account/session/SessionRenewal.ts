import type { AxiosError } from 'axios';
import { Counter } from '../../Counter.ts';
import { InFlight } from '../../network/InFlight.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AccountRepository } from '../AccountRepository.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountProfileEntity } from '../saved/AccountProfileEntity.ts';
import { HowRenewalsWent, type SessionRenewalOutcome } from './HowRenewalsWent.ts';
import { RenewalFailed } from './renewSession.ts';

const running = new InFlight<SessionRenewalOutcome>();

/** The one door to a renewal: a request that comes while one runs gets its outcome. It never fails. */
export const SessionRenewal = {
  /** Counts the renewals that went well. */
  sessionsCameGood: new Counter(),

  /** Given the token that the server refused, if that is the reason, and how it did. */
  async renew(refusedToken?: string, refusal?: AxiosError): Promise<SessionRenewalOutcome> {
    if (!getIt.has(AccountRepository)) return 'unreachable';
    const scopeId = String(CustomerAccountScope.activeScopeId(prefs()));
    return running.share(scopeId, () => renew(scopeId, refusedToken, refusal));
  },
};

async function renew(
  scopeId: string,
  refusedToken?: string,
  refusal?: AxiosError,
): Promise<SessionRenewalOutcome> {
  try {
    const account = await getIt.get(AccountRepository).refreshSession(refusedToken, refusal);
    if (!account) return 'unreachable';
    if (!AccountProfileEntity.canEnterApp(account)) return 'refused';
    HowRenewalsWent.wentWell(scopeId);
    SessionRenewal.sessionsCameGood.countUp();
    return 'renewed';
  } catch (error) {
    return error instanceof RenewalFailed ? error.outcome : 'unreachable';
  }
}

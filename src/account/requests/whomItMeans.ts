import type { AxiosError } from 'axios';
import { errorCodeOf, whatCameBack } from '../../network/ServerAnswer.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';

/**
 * `them`: the server won't have the person where they are, and with a new session it would say the same. `somebody`: this
 * person or another, such as a colleague whom they called.
 */
export function whomItMeans(refusal: Pick<AxiosError, 'response' | 'code'>): 'them' | 'somebody' | null {
  const answer = whatCameBack(refusal);
  if (answer.kind !== 'answered') return null;
  const { about } = CustomerErrorClassification.meaningOf(errorCodeOf(answer));
  if (about === 'aGuest') return GuestVisit.isLive ? 'them' : null;
  return about === 'them' || about === 'somebody' ? about : null;
}

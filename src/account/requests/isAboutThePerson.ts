import type { AxiosError } from 'axios';
import { errorCodeOf, whatCameBack } from '../../network/ServerAnswer.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import type { WhereItLeads } from '../contract/customerErrorTable.ts';

const wayOut: ReadonlySet<WhereItLeads> = new Set(['signIn', 'approval', 'address']);

export const leadsOut = (leadsTo: WhereItLeads): boolean => wayOut.has(leadsTo);

/** The server won't have the person, their device or their branch: with a new session it would say the same. */
export function isAboutThePerson(refusal: Pick<AxiosError, 'response' | 'code'>): boolean {
  const answer = whatCameBack(refusal);
  return answer.kind === 'answered' && leadsOut(CustomerErrorClassification.leadsTo(errorCodeOf(answer)));
}

import type { AxiosError } from 'axios';
import { errorCodeOf, whatCameBack } from '../../network/ServerAnswer.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import type { WhereItLeads } from '../contract/customerErrorTable.ts';

const wayOut: ReadonlySet<WhereItLeads> = new Set(['signIn', 'account', 'approval', 'address']);

export const leadsOut = (leadsTo: WhereItLeads): boolean => wayOut.has(leadsTo);

type Refusal = Pick<AxiosError, 'response' | 'code'>;

/** The server won't have the person where they are: with a new session it would say the same. */
export const isAboutThePerson = (refusal: Refusal): boolean =>
  ['signIn', 'address'].includes(whereItLeads(refusal));

/** It means this person or somebody else, such as a colleague whom they called. */
export const mayBeAboutThePerson = (refusal: Refusal): boolean =>
  ['account', 'approval'].includes(whereItLeads(refusal));

function whereItLeads(refusal: Refusal): WhereItLeads {
  const answer = whatCameBack(refusal);
  return answer.kind === 'answered' ? CustomerErrorClassification.leadsTo(errorCodeOf(answer)) : 'nowhere';
}

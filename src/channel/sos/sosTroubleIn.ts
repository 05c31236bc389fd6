import { CustomerErrorClassification } from '../../account/contract/CustomerErrorClassification.ts';
import { meanings } from '../../account/contract/Meaning.ts';
import { readObject } from '../../host/readers.ts';
import { firstText } from '../records/payloadReaders.ts';
import { noAnswer } from '../session/Requests.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';

export type SosTrouble = 'unanswered' | 'notOnTheChannel' | 'needsAnAdmission';

/** The service may yet grant it. */
const undecided: ReadonlySet<string> = new Set(['requesting', 'timeout']);

/** Why an answer to a call for help, or to its end, is no word on the call itself; null where it is one. */
export function sosTroubleIn(answer: unknown): SosTrouble | null {
  const json = readObject(answer) ?? {};
  const error = firstText(json, ['error', 'code', 'reason_code']) ?? '';
  const means = CustomerErrorClassification.meaningOf(error);
  if (means.about === 'theAdmission') return 'needsAnAdmission';
  if (error === 'rejoin_required' || json.rejoin_required === true) return 'notOnTheChannel';
  const isPassing = means === meanings.notNow || error === 'server_error';
  const { status } = SosPriorityCallState.fromStartAck(answer);
  return answer === noAnswer || isPassing || undecided.has(status) ? 'unanswered' : null;
}

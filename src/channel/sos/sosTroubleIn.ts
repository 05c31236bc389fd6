import { readObject } from '../../host/readers.ts';
import { firstText } from '../records/payloadReaders.ts';
import { noAnswer } from '../session/Requests.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';

const passing: ReadonlySet<string | null> = new Set([
  'server_error',
  'service_unavailable',
  'rtc_service_unavailable',
  // It is asked again and again.
  'rate_limited',
  'too_many_requests',
]);
/** The service may yet grant it. */
const undecided: ReadonlySet<string> = new Set(['requesting', 'timeout']);

/** Why an answer to a call for help, or to its end, is no word on the call itself; null where it is one. */
export function sosTroubleIn(answer: unknown): 'unanswered' | 'notOnTheChannel' | 'onAnotherChannel' | null {
  const json = readObject(answer) ?? {};
  const error = firstText(json, ['error', 'code', 'reason_code']);
  if (error === 'channel_mismatch') return 'onAnotherChannel';
  if (error === 'rejoin_required' || json.rejoin_required === true) return 'notOnTheChannel';
  const { status } = SosPriorityCallState.fromStartAck(answer);
  return answer === noAnswer || passing.has(error) || undecided.has(status) ? 'unanswered' : null;
}

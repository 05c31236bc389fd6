import { readBool, readObject } from '../../host/readers.ts';
import { enumToken } from '../../network/contractReaders.ts';
import { firstText } from '../records/payloadReaders.ts';

export type SosPriorityStatus = 'idle' | 'requesting' | 'granted' | 'denied' | 'timeout' | 'ended';

/** What the service says of an SOS. */
export interface SosPriorityCallState {
  readonly status: SosPriorityStatus;
  /** Who is in distress. */
  readonly socketId: string | null;
  readonly requestId: string | null;
  readonly reasonCode: string | null;
}

const wordsFor: readonly [SosPriorityStatus, readonly string[]][] = [
  ['granted', ['granted', 'grant', 'accepted', 'ack', 'ok', 'success', 'started', 'active', 'true']],
  [
    'denied',
    [
      'denied',
      'deny',
      'rejected',
      'forbidden',
      'policy_denied',
      'channel_denied',
      'zone_policy_denied',
      'sos_denied',
    ],
  ],
  ['timeout', ['timeout', 'timed_out']],
  ['ended', ['ended', 'end', 'released', 'cleared', 'idle']],
  ['requesting', ['requesting', 'pending']],
];
const statuses = new Map(wordsFor.flatMap(([status, words]) => words.map((word) => [word, status] as const)));
const reasonKeys = ['reason_code', 'reasonCode', 'code', 'denial_code'];
const statusKeys = ['sos_status', 'priority_status', 'status', 'decision', 'result', 'state'];

export const SosPriorityCallState = {
  /**
   * "Not ok" is a refusal, unless a known word says otherwise: nobody may think that help is on its way when it isn't.
   * One because it is on already says yes to whoever has asked for it before.
   */
  fromStartAck(answer: unknown, { isAskedAgain = false } = {}): SosPriorityCallState {
    const json = readObject(answer) ?? {};
    const call = read(answer, json.ok === false ? 'denied' : 'granted');
    const isOnAlready = firstText(json, ['error', ...reasonKeys])?.endsWith('already_active') ?? false;
    return isAskedAgain && isOnAlready ? { ...call, status: 'granted' } : call;
  },

  fromEndAck: (answer: unknown): SosPriorityCallState => read(answer, 'ended'),

  fromRemoteEvent: (payload: unknown, status: 'granted' | 'ended'): SosPriorityCallState =>
    read(payload, status),
};

function read(payload: unknown, usual: SosPriorityStatus): SosPriorityCallState {
  const isRefused = readBool(payload) === false;
  const json = readObject(payload) ?? {};
  return {
    status: isRefused ? 'denied' : (statuses.get(enumToken(firstText(json, statusKeys))) ?? usual),
    socketId: firstText(json, ['socket_id', 'socketId']),
    requestId: firstText(json, ['request_id', 'requestId', 'sos_request_id']),
    reasonCode: isRefused ? 'sos_priority_denied' : firstText(json, reasonKeys),
  };
}

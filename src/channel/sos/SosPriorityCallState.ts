import { readBool, readObject } from '../../host/readers.ts';
import { enumToken } from '../../network/contractReaders.ts';
import { firstText } from '../records/payloadReaders.ts';

export type SosPriorityStatus = 'idle' | 'requesting' | 'granted' | 'denied' | 'timeout' | 'ended';

/** Whose SOS it is, and on which channel. */
export interface SosCaller {
  readonly room: string | null;
  /** Who is in distress. */
  readonly name: string | null;
  readonly socketId: string | null;
  readonly requestId: string | null;
}

/** How an SOS on the channel stands. */
export interface SosPriorityCallState extends SosCaller {
  readonly status: SosPriorityStatus;
  readonly reasonCode: string | null;
  /** It is this person's own. */
  readonly local: boolean;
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
const statusKeys = ['sos_status', 'priority_status', 'status', 'decision', 'result', 'state'];

const nobody: SosCaller = { room: null, name: null, socketId: null, requestId: null };

const idle: SosPriorityCallState = { ...nobody, status: 'idle', reasonCode: null, local: false };

export const SosPriorityCallState = {
  idle,

  /** A plain "not ok" is a refusal: nobody may think that help is on its way when it isn't. */
  fromStartAck(answer: unknown, caller: SosCaller): SosPriorityCallState {
    const json = readObject(answer);
    const isRefused = json?.ok === false && !firstText(json, statusKeys);
    return read(answer, caller, isRefused ? 'denied' : 'granted', true);
  },

  fromEndAck: (answer: unknown, caller: SosCaller): SosPriorityCallState =>
    read(answer, caller, 'ended', true),

  fromRemoteEvent: (payload: unknown, status: 'granted' | 'ended'): SosPriorityCallState =>
    read(payload, nobody, status, false),
};

function read(
  payload: unknown,
  caller: SosCaller,
  usual: SosPriorityStatus,
  local: boolean,
): SosPriorityCallState {
  if (readBool(payload) === false) {
    return { ...caller, status: 'denied', reasonCode: 'sos_priority_denied', local };
  }
  const json = readObject(payload);
  if (!json) return { ...caller, status: usual, reasonCode: null, local };
  return {
    status: statuses.get(enumToken(firstText(json, statusKeys))) ?? usual,
    room: firstText(json, ['room', 'channel', 'channel_id']) ?? caller.room,
    name: firstText(json, ['name', 'display_name', 'speaker_name']) ?? caller.name,
    socketId: firstText(json, ['socket_id', 'socketId']) ?? caller.socketId,
    requestId: firstText(json, ['request_id', 'requestId', 'sos_request_id']) ?? caller.requestId,
    reasonCode: firstText(json, ['reason_code', 'reasonCode', 'code', 'denial_code']),
    local,
  };
}

import { readBool, readObject } from '../host/readers.ts';
import { enumToken, type JsonObject, parseInteger, textForm } from '../network/contractReaders.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import { Rank, type RankReason, readRankReason } from '../voice/Rank.ts';
import { firstText } from './records/payloadReaders.ts';
import type { SentName } from './records/SentName.ts';

export type PttFloorStatus =
  'idle' | 'requesting' | 'granted' | 'busy' | 'denied' | 'timeout' | 'released' | 'reconnecting';

/** Who may speak on the channel now, as far as this device knows. */
export interface PttFloorControlState {
  readonly status: PttFloorStatus;
  readonly room: string | null;
  /** The speaker: this person when it is about their own press, otherwise whoever holds the floor. */
  readonly name: SentName | null;
  /** The press that this answers. */
  readonly requestId: string | null;
  /** Why it was refused, in the service's own word. */
  readonly reasonCode: string | null;
  /** It is about this person's own press. */
  readonly local: boolean;
  readonly holderPriority: number | null;
  /** Why the holder outranks this person, when the service says so. */
  readonly rankReason: RankReason;
  readonly holderSocketId: string | null;
  readonly myPriority: number | null;
  /** What the service said last, where an alert alone tells who needs help, not who is heard. Null where the service did. */
  readonly beneath: PttFloorControlState | null;
}

/** What a press or a release asked for; it stands where the answer names nothing else. */
export interface AskedFor {
  readonly name: SentName | null;
  readonly requestId: string | null;
  readonly room: string | null;
}

const wordsFor: readonly [PttFloorStatus, readonly string[]][] = [
  ['granted', ['granted', 'grant', 'accepted', 'ack', 'ok', 'success', 'true']],
  ['busy', ['busy', 'occupied', 'floor_busy']],
  [
    'denied',
    ['denied', 'deny', 'rejected', 'forbidden', 'policy_denied', 'channel_denied', 'zone_policy_denied'],
  ],
  ['timeout', ['timeout', 'timed_out']],
  ['released', ['released', 'release']],
  ['idle', ['idle']],
  ['reconnecting', ['reconnecting', 'disconnected']],
];
const statuses = new Map(wordsFor.flatMap(([status, words]) => words.map((word) => [word, status] as const)));

const statusKeys = ['floor', 'floor_status', 'status', 'decision', 'result', 'state'];
const reasonKeys = ['reason_code', 'reasonCode', 'code', 'denial_code', 'reason', 'error'];
const roomKeys = ['room', 'channel', 'channel_id'];
const nameKeys = ['speaker_name', 'active_speaker_name', 'name', 'display_name'];
const requestKeys = ['request_id', 'requestId', 'floor_request_id'];
const priorityKeys = ['holder_priority', 'holderPriority', 'priority', 'by_priority'];

const mayNotTalk = 'ptt_not_allowed';
const forAnSos = 'sos_priority_active';
const highestRanks = 1010;
const nobody: AskedFor = { name: null, requestId: null, room: null };

/** This person's own press was given up, since nobody would have heard them. By the reason code, with the words for it. */
export const whyGivenUp: ReadonlyMap<string | null, TextKey> = new Map<string, TextKey>([
  ['microphone_unavailable', 'ptt.noMicrophone'],
  ['voice_not_sent', 'ptt.noVoice'],
]);

const idle: PttFloorControlState = {
  status: 'idle',
  ...nobody,
  reasonCode: null,
  local: false,
  holderPriority: null,
  rankReason: 'neither',
  holderSocketId: null,
  myPriority: null,
  beneath: null,
};

export const PttFloorControlState = {
  idle,
  /** The reason of a floor on which somebody in distress is heard. */
  forAnSos,

  /** Whoever comes later isn't told of the reason, only of a priority above all ranks. */
  isForAnSos: ({ reasonCode, holderPriority }: PttFloorControlState): boolean =>
    reasonCode === forAnSos || (holderPriority ?? 0) > highestRanks,

  /** Somebody needs help. Whether they are heard, the service has not said. */
  isFromAnAlert: ({ beneath }: PttFloorControlState): boolean => beneath !== null,

  requesting: (asked: AskedFor): PttFloorControlState => ({
    ...idle,
    ...asked,
    status: 'requesting',
    local: true,
  }),

  /** This person's own press came to nothing, for a reason that this device knows by itself. */
  refused: (
    status: 'denied' | 'timeout',
    reasonCode: string,
    asked: Partial<AskedFor> = {},
  ): PttFloorControlState => ({ ...idle, ...asked, status, reasonCode, local: true }),

  reconnecting: (name: SentName | null, reasonCode: string, room: string | null): PttFloorControlState => ({
    ...idle,
    status: 'reconnecting',
    name,
    reasonCode,
    room,
  }),

  /** A plain "not ok" is a refusal: nobody speaks without having been granted the floor. */
  fromPressAck(answer: unknown, asked: AskedFor): PttFloorControlState {
    const json = readObject(answer);
    if (json?.ok !== false || firstText(json, statusKeys)) return read(answer, asked, 'granted', true);
    const refusal = read({ ...json, status: 'denied' }, asked, 'denied', true);
    return { ...refusal, reasonCode: refusal.reasonCode ?? 'floor_denied' };
  },

  fromReleaseAck: (answer: unknown, asked: AskedFor): PttFloorControlState =>
    read(answer, asked, 'released', true),

  fromRemoteEvent: (payload: unknown, status: PttFloorStatus): PttFloorControlState =>
    read(payload, nobody, status, false),

  roomFromPayload(payload: unknown): string | null {
    const json = readObject(payload);
    return json && firstText(json, roomKeys);
  },

  /** What names no room is meant for the room that this person is in. */
  payloadMatchesRoom(payload: unknown, room: string): boolean {
    const named = PttFloorControlState.roomFromPayload(payload);
    return !named || !room.trim() || named === room.trim();
  },

  /** Priorities hold both ranks: 305 is somebody of rank 5 in a team of rank 3. An SOS is above them all. */
  outrankedBecause(floor: PttFloorControlState): RankReason {
    const { rankReason, myPriority, holderPriority } = floor;
    if (PttFloorControlState.isForAnSos(floor)) return 'neither';
    if (rankReason !== 'neither' || myPriority === null || holderPriority === null) return rankReason;
    return Rank.why(...ranksIn(myPriority), ...ranksIn(holderPriority));
  },

  /** This person talks, or has asked to. */
  isTheirTalk: ({ status, local }: PttFloorControlState): boolean =>
    local && (status === 'requesting' || status === 'granted'),

  isTaken: ({ status }: PttFloorControlState): boolean => status === 'granted' || status === 'busy',

  /** Nobody speaks, or asks to. */
  isFree: ({ status }: PttFloorControlState): boolean => status === 'idle' || status === 'released',

  /** A refusal that says nothing of why. */
  isAPlainNo: ({ status, reasonCode }: PttFloorControlState): boolean =>
    status === 'denied' && (reasonCode === null || reasonCode === 'floor_denied'),

  /** Not because somebody else speaks: they may not talk here, until an operator lets them. */
  refusedTheRightToTalk: ({ status, reasonCode }: PttFloorControlState): boolean =>
    status === 'denied' && reasonCode === mayNotTalk,
};

function read(
  payload: unknown,
  asked: AskedFor,
  usual: PttFloorStatus,
  isMine: boolean,
): PttFloorControlState {
  if (readBool(payload) === false) {
    return { ...idle, ...asked, status: 'denied', reasonCode: 'floor_denied', local: isMine };
  }
  const json = readObject(payload);
  if (!json) return { ...idle, ...asked, status: usual, local: isMine };

  const reasonCode = firstText(json, reasonKeys);
  const word = enumToken(firstText(json, statusKeys));
  const status = reasonCode === mayNotTalk ? 'denied' : (statuses.get(word) ?? usual);
  // A press that somebody else is in the way of tells about them, not about this person.
  const isAboutTheHolder = (status === 'busy' || status === 'denied') && reasonCode !== mayNotTalk;
  return {
    status,
    room: firstText(json, roomKeys) ?? asked.room,
    name: firstText(json, nameKeys) ?? (isAboutTheHolder ? null : asked.name),
    requestId: firstText(json, requestKeys) ?? asked.requestId,
    reasonCode,
    local: isMine && !isAboutTheHolder,
    holderPriority: firstInt(json, priorityKeys),
    rankReason: readRankReason(json.because),
    holderSocketId: firstText(json, ['socket_id', 'socketId']),
    myPriority: null,
    beneath: null,
  };
}

function ranksIn(priority: number): [team: number, person: number] {
  return [Math.trunc(priority / 100), ((priority % 100) + 100) % 100];
}

function firstInt(json: JsonObject, keys: readonly string[]): number | null {
  for (const key of keys) {
    const value = json[key];
    const number = typeof value === 'number' ? Math.trunc(value) : parseInteger(textForm(value));
    if (number !== null && Number.isFinite(number)) return number;
  }
  return null;
}

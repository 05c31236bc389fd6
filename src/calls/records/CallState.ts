import { intAt, objectsAt, orNull, personName } from '../../messages/fields.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import { LinkQuality } from '../../network/LinkWatch.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CallParticipant, type CallParticipantState } from './CallParticipant.ts';

/** A call as the server sees it. */
export interface CallState {
  readonly callId: string;
  /** "ringing", "answered", or a word that ends it. An unknown word is none of the three. */
  readonly status: string;
  readonly outgoing: boolean;
  readonly peerId: number;
  readonly peerName: string;
  readonly peerHasAvatar: boolean;
  /** Its room on the voice service. */
  readonly rtcRoom: string;
  readonly isGroup: boolean;
  readonly participants: readonly CallParticipant[];
  readonly onCallCount: number;
  readonly peerLink: LinkQuality | null;
  readonly peerReconnecting: boolean;
  readonly declineReason: string;
  readonly peerRank: number;
  readonly peerTeamRank: number;
}

const endings = new Set(['ended', 'rejected', 'declined', 'dropped', 'missed', 'cancelled']);

const count = ({ participants }: Pick<CallState, 'participants'>, wanted: CallParticipantState) =>
  participants.filter(({ state }) => state === wanted).length;

function read(json: JsonObject): CallState {
  const peerId = intAt(json, 'peer_id') ?? 0;
  const participants = objectsAt(json, 'participants').map(CallParticipant.fromJson);
  return {
    callId: textForm(json.call_id),
    status: textForm(json.status),
    outgoing: json.outgoing === true,
    peerId,
    peerName: personName(json.peer_name, peerId),
    peerHasAvatar: json.peer_has_avatar === true,
    rtcRoom: textForm(json.rtc_room),
    isGroup: json.is_group === true,
    participants,
    onCallCount: intAt(json, 'on_call_count') ?? count({ participants }, 'joined'),
    peerLink: LinkQuality.fromWire(textForm(json.peer_link)),
    peerReconnecting: json.peer_reconnecting === true,
    declineReason: textForm(json.decline_reason),
    peerRank: intAt(json, 'peer_rank') ?? 0,
    peerTeamRank: intAt(json, 'peer_team_rank') ?? 0,
  };
}

export const CallState = {
  /** Null for what is no object, or can't be read. */
  fromJson: (value: unknown): CallState | null => orNull(value, read),

  /** Of one's own, before the server has named it. */
  toBePlaced: (whom: { peer_id: number; peer_name: string } | { is_group: true }): CallState =>
    read({ ...whom, status: 'ringing', outgoing: true }),

  /** Without what is true only for a moment. */
  toJson: (call: CallState) => ({
    call_id: call.callId,
    status: call.status,
    outgoing: call.outgoing,
    peer_id: call.peerId,
    peer_name: call.peerName,
    peer_has_avatar: call.peerHasAvatar,
    peer_rank: call.peerRank,
    peer_team_rank: call.peerTeamRank,
    rtc_room: call.rtcRoom,
    is_group: call.isGroup,
    on_call_count: call.onCallCount,
    participants: call.participants.map(CallParticipant.toJson),
  }),

  isRinging: ({ status }: CallState): boolean => status === 'ringing',

  /**
   * Whether this person is still to answer it. Some servers call a group's call "answered" for all as soon as one of them
   * is on it, and some name a call also to the other device of whoever placed it.
   */
  ringsForMe(call: CallState, store: Pick<SharedPrefsStorageService, 'getIntValue'>): boolean {
    const myId = store.getIntValue('my_user_id');
    const isRung = ({ isSelf, userId, state }: CallParticipant) =>
      state === 'ringing' && (isSelf || (myId > 0 && userId === myId));
    const isForOthersToo = call.isGroup && CallState.isAnswered(call);
    return !call.outgoing && (isForOthersToo ? call.participants.some(isRung) : CallState.isRinging(call));
  },

  isAnswered: ({ status }: CallState): boolean => status === 'answered',

  isOver: ({ status }: CallState): boolean => endings.has(status),

  ringingCount: (call: CallState): number => count(call, 'ringing'),

  anybodyElseIsOn: (call: CallState): boolean => count(call, 'joined') > 0,

  anybodyIsOn: (call: CallState): boolean =>
    call.isGroup ? count(call, 'joined') >= 2 : CallState.isAnswered(call),

  waitingForTheFirst: (call: CallState): boolean =>
    call.isGroup && !CallState.anybodyElseIsOn(call) && CallState.ringingCount(call) > 0,
};

/*
 * Reads one past call from the server's JSON and answers what a list of calls needs to know about
 * it. `fromJson` builds the record, with `peerFrom` for the people in it; the other functions work
 * on the finished record and change nothing. A missing id is read as 0, and `callablePeerIds`
 * later leaves such people out.
 */
import { type CallOutcome, parseCallOutcome } from '../../messages/CallOutcome.ts';
import { intAt, objectsAt, personName, timeAt } from '../../messages/fields.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';

export interface CallLogPeer {
  readonly userId: number;
  readonly name: string;
  readonly answered: boolean;
}

/** One past call. */
export interface CallLogEntry {
  readonly callId: string;
  readonly kind: string;
  readonly peerId: number;
  readonly peerName: string;
  readonly peerHasAvatar: boolean;
  readonly outgoing: boolean;
  /** The server's word; `result` reads it. */
  readonly outcome: string;
  readonly answered: boolean;
  readonly durationSeconds: number;
  readonly peers: readonly CallLogPeer[];
  /**
   * The server's number where it gives one, otherwise the length of `peers`; the two may differ.
   */
  readonly peerCount: number;
  readonly declineReason: string;
  /**
   * Null, not an empty text, where the server sends none.
   */
  readonly ago: string | null;
  readonly at: Date | null;
}

function peerFrom(json: JsonObject): CallLogPeer {
  const userId = intAt(json, 'user_id') ?? 0;
  return { userId, name: personName(json.name, userId), answered: json.answered === true };
}

export const CallLogEntry = {
  /** Fails where a number or a list is something else. */
  fromJson(json: JsonObject): CallLogEntry {
    const peerId = intAt(json, 'peer_id') ?? 0;
    const peers = objectsAt(json, 'peers').map(peerFrom);
    return {
      callId: textForm(json.call_id),
      kind: textForm(json.kind ?? 'direct'),
      peerId,
      peerName: personName(json.peer_name, peerId),
      peerHasAvatar: json.peer_has_avatar === true,
      outgoing: json.outgoing === true,
      outcome: textForm(json.outcome),
      answered: json.answered === true,
      durationSeconds: intAt(json, 'duration_seconds') ?? 0,
      peers,
      peerCount: intAt(json, 'peer_count') ?? peers.length,
      declineReason: textForm(json.decline_reason),
      ago: textForm(json.ago) || null,
      at: timeAt(json, 'at'),
    };
  },

  isGroup: ({ kind }: CallLogEntry): boolean => kind === 'group',

  result: ({ outcome, outgoing }: CallLogEntry): CallOutcome => parseCallOutcome(outcome, outgoing),

  callablePeerIds(entry: CallLogEntry): number[] {
    // A group with the ids 0, 4 and 9 gives 4 and 9; a direct call whose peer is 0 gives an empty
    // list.
    const ids = CallLogEntry.isGroup(entry) ? entry.peers.map(({ userId }) => userId) : [entry.peerId];
    return ids.filter((id) => id >= 1);
  },
};

/*
 * Turns a stored call into what the app of one party is told, either as the call stands now or as
 * a row of the history. Both views name a peer, which depends on who reads, and take faces from
 * the chat's colleagues. Nothing here changes a call, so the caller of these functions has to
 * bring it up to date first.
 */
import { agoInWords } from '../chat/agoInWords.ts';
import type { Chatter } from '../chat/Chatter.ts';
import { faceOf } from '../chat/colleagues.ts';
import { outcomeFor, secondsTalkedBy } from './outcomes.ts';
import { isInTheRoom } from './progress.ts';
import { type Call, type Party, partiesOf } from './records.ts';

/** A call as one of its parties gets it. */
export function callAnswer(reader: Chatter, call: Call, own: Party) {
  const peer = peerOf(call, own);
  const person = reader.organisation.people.find(({ id }) => id === peer.personId);
  const parties = partiesOf(call);
  const common = {
    call_id: call.id,
    rtc_room: call.id,
    status: statusFor(call, own),
    outgoing: own === call.caller,
    is_group: call.isGroup,
    ...peerFields(reader, peer),
    peer_rank: person?.rank,
    peer_team_rank: person?.team?.rank,
    on_call_count: parties.filter(({ state }) => state === 'joined').length,
  };
  // Reconnecting means that the peer was seen in the room before and is missing now. Somebody who
  // never arrived doesn't count, nor does anybody once the call has ended.
  if (!call.isGroup) {
    return {
      ...common,
      peer_link: peer.linkQuality,
      peer_reconnecting: !call.end && peer.hadVoice && !isInTheRoom(reader.server, call, peer),
      decline_reason: peer.declineReason,
    };
  }
  const participants = parties.map((party) => ({
    ...faceOf(reader, party.personId),
    state: party.state,
    is_host: party === call.caller,
    is_self: party === own,
  }));
  // The last spread must follow common, as it overwrites the peer fields: the caller of a group
  // has no single peer.
  return {
    ...common,
    participants,
    ...(own === call.caller && { peer_id: 0, peer_name: 'Group call', peer_has_avatar: false }),
  };
}

/** A row of their history. */
export function historyRow(reader: Chatter, call: Call, own: Party) {
  const others = partiesOf(call).filter((party) => party !== own);
  const outcome = outcomeFor(call, own);
  return {
    call_id: call.id,
    kind: call.isGroup ? 'group' : 'direct',
    ...peerFields(reader, peerOf(call, own)),
    outgoing: own === call.caller,
    outcome,
    answered: outcome === 'completed',
    duration_seconds: secondsTalkedBy(call, own),
    peers: others.map(({ personId, joinedAt }) => ({
      ...faceOf(reader, personId),
      answered: joinedAt !== null,
    })),
    peer_count: others.length,
    decline_reason: call.isGroup ? own.declineReason : call.callees[0]?.declineReason,
    at: call.startedAt.toISOString(),
    ago: agoInWords(call.startedAt),
  };
}

/**
 * The caller sees the first callee, and everybody else sees the caller, in a group too.
 */
const peerOf = ({ caller, callees }: Call, own: Party): Party => (own === caller && callees[0]) || caller;

function peerFields(reader: Chatter, { personId }: Party) {
  const { user_id, name, has_avatar } = faceOf(reader, personId);
  return { peer_id: user_id, peer_name: name, peer_has_avatar: has_avatar };
}

/** Who starts a group call is on it at once, and it is over for each one who leaves. */
function statusFor({ isGroup, answeredAt, end }: Call, { state }: Party): string {
  // Checked before the end: after a declined direct call the callee reads "rejected", the caller
  // "declined".
  if (state === 'declined') return 'rejected';
  // Whoever missed a group call keeps "missed", however it ended for the others.
  if (end && !(isGroup && state === 'missed')) return end.how;
  if (state === 'left') return 'ended';
  // The caller of a direct call has joined from the start, so only answeredAt tells ringing from
  // talking.
  if (state === 'joined') return isGroup || answeredAt ? 'answered' : 'ringing';
  return state;
}

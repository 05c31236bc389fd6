import { randomUUID } from 'node:crypto';
import { readText } from '../../src/host/readers.ts';
import type { Person } from '../organisation/records.ts';
import { type Member, nameOf, type Room, type Talk, tell, tellOfFloor } from './Room.ts';
import { type Answers, refusal } from './requests.ts';
import type { VoiceService } from './VoiceService.ts';
import { speakToAll } from './whispers.ts';

/** Above every rank: whoever is in distress is always heard. */
const emergency = 10_000;

export const priorityOf = ({ rank, team }: Pick<Person, 'rank' | 'team'>): number =>
  (team?.rank ?? 0) * 100 + rank;

/** What lifts one priority above another, in the app's words. An SOS is no matter of rank. */
export function whatOutranks(higher: number, lower: number): 'team' | 'person' | undefined {
  if (higher <= lower || higher === emergency) return undefined;
  return Math.trunc(higher / 100) > Math.trunc(lower / 100) ? 'team' : 'person';
}

export const floorAnswers: Answers = {
  'user-pushed-ptt-button'({ service, member, room, payload }) {
    if (!service.may(member, 'talk')) return refusal('ptt_not_allowed');
    const { talk } = room;
    const isFree = !talk || talk.member.person === member.person;
    if (!isFree && priorityIn(room, member) <= talk.priority) return busyBecauseOf(talk, member);
    speakToAll(member, 'talking');
    if (!member.media?.producerId) {
      member.socket.emit('ptt-error', { code: 'no_stream', rejoin_required: true });
    }
    const requestId = readText(payload.request_id) ?? '';
    const { floorId, generation } = giveFloor(service, room, member, requestId);
    return { status: 'granted', floor_id: floorId, floor_generation: generation, request_id: requestId };
  },

  /** A late release of an earlier press must not end a newer one: so it names the press that it means. */
  'user-released-ptt-button'({ member, room, payload }) {
    const { talk } = room;
    const floorId = readText(payload.floor_id);
    const isMeant = floorId
      ? floorId === talk?.floorId
      : (readText(payload.request_id) ?? '') === talk?.requestId;
    // A connection that broke may still have the floor. Its owner gives that back over the next one.
    if (talk?.member.person !== member.person || !isMeant) return { status: 'idle' };
    endTalk(room);
    return { status: 'released' };
  },
};

export function giveFloor(service: VoiceService, room: Room, member: Member, requestId: string): Talk {
  const earlier = room.talk;
  const priority = priorityIn(room, member);
  const endInTime = () => endTalk(room, 'ptt-floor-released', 'floor_time_limit');
  clearTimeout(earlier?.limit);
  room.floorGeneration += 1;
  const talk = {
    member,
    floorId: randomUUID(),
    requestId,
    priority,
    generation: room.floorGeneration,
    limit: priority === emergency ? undefined : setTimeout(endInTime, service.longestTalk).unref(),
  };
  room.talk = talk;
  if (earlier && earlier.member !== member) tellWhoLostIt(room, earlier, talk);
  for (const { socket, priority: theirs } of room.members.values()) {
    if (socket === member.socket) continue;
    const because = whatOutranks(priority, theirs);
    socket.emit('user-pushed-ptt-button', { ...floorState(room, talk), because });
  }
  if (room.hard.floorIsToldToAll) tell(room, 'ptt-floor-granted', floorState(room, talk));
  return talk;
}

function tellWhoLostIt(room: Room, earlier: Talk, talk: Talk): void {
  const { member } = earlier;
  if (talk.priority === emergency) {
    const busy = { ...floorState(room, talk), reason_code: 'sos_priority_active' };
    tellOfFloor(room, member, 'ptt-floor-busy', busy);
  } else if (member.person === talk.member.person) {
    // They go on speaking on another device of their own.
    tellOfFloor(room, member, 'ptt-floor-released', floorState(room, earlier));
  } else tellOfFloor(room, member, 'ptt-floor-taken', floorState(room, talk));
}

/** The speaker knows that they let go; any other end they hear by an event of its own. */
export function endTalk(room: Room, event?: 'ptt-floor-released' | 'ptt-floor-denied', why?: string): void {
  const { talk } = room;
  if (!talk) return;
  clearTimeout(talk.limit);
  room.talk = null;
  const how = event ?? (room.hard.floorIsToldToAll ? 'ptt-floor-released' : undefined);
  if (how) tellOfFloor(room, talk.member, how, { ...floorState(room, talk), reason_code: why });
  tell(room, 'user-released-ptt-button', floorState(room, talk), talk.member);
}

export const floorState = (room: Room, { member, priority, generation }: Talk) => ({
  ...nameOf(member, room),
  priority,
  floor_generation: generation,
});

const priorityIn = (room: Room, { person, priority }: Member): number =>
  room.alerts.has(person.id) && !room.hard.sosHasNoFloor ? emergency : priority;

function busyBecauseOf({ member, priority }: Talk, asking: Member) {
  const busy = { status: 'busy', socket_id: member.socket.id, speaker_name: member.name };
  if (priority === emergency) return { ...busy, reason_code: 'sos_priority_active' };
  return { ...busy, holder_priority: priority, because: whatOutranks(priority, asking.priority) };
}

import { randomUUID } from 'node:crypto';
import { readText } from '../../src/host/readers.ts';
import type { Person } from '../records.ts';
import { type Member, nameOf, type Room, type Talk, tell } from './Room.ts';
import { type Answers, refusal } from './requests.ts';
import type { VoiceService } from './VoiceService.ts';
import { endWhisper } from './whispers.ts';

/** Above every rank: whoever is in distress is always heard. */
const emergency = 10_000;

export const priorityOf = ({ rank, team }: Pick<Person, 'rank' | 'team'>): number =>
  (team?.rank ?? 0) * 100 + rank;

/** What lifts one priority above another, in the app's words. Nothing does between equals. */
export function whatOutranks(higher: number, lower: number): 'team' | 'person' | undefined {
  if (higher <= lower) return undefined;
  return Math.trunc(higher / 100) > Math.trunc(lower / 100) ? 'team' : 'person';
}

export const floorAnswers: Answers = {
  'user-pushed-ptt-button'({ service, member, room, payload }) {
    if (!service.may(member, 'talk')) return refusal('ptt_not_allowed');
    const { talk } = room;
    const priority = priorityIn(room, member);
    if (talk && talk.member.person !== member.person && !whatOutranks(priority, talk.priority)) {
      return busyBecauseOf(talk, member, room);
    }
    endWhisper(member, 'talking');
    if (!member.media?.producerId) {
      member.socket.emit('ptt-error', { code: 'no_stream', rejoin_required: true });
    }
    const { floorId, requestId, generation } = giveFloor(
      service,
      room,
      member,
      readText(payload.request_id) ?? '',
    );
    return { status: 'granted', floor_id: floorId, floor_generation: generation, request_id: requestId };
  },

  /** A late release of an earlier press must not end a newer one: so it names the press that it means. */
  'user-released-ptt-button'({ member, room, payload }) {
    const { talk } = room;
    const floorId = readText(payload.floor_id);
    const isMeant = floorId
      ? floorId === talk?.floorId
      : (readText(payload.request_id) ?? '') === talk?.requestId;
    if (talk?.member !== member || !isMeant) return { status: 'idle' };
    endTalk(room);
    return { status: 'released' };
  },
};

/** Whoever had the floor is told in a way that fits how they lost it. */
export function giveFloor(service: VoiceService, room: Room, member: Member, requestId: string): Talk {
  const { talk: earlier } = room;
  const isEmergency = room.alerts.has(member.person.id);
  clearTimeout(earlier?.limit);
  room.floorGeneration += 1;
  const talk: Talk = {
    member,
    floorId: randomUUID(),
    requestId,
    priority: priorityIn(room, member),
    generation: room.floorGeneration,
    limit: isEmergency
      ? undefined
      : setTimeout(() => endTalk(room, 'ptt-floor-released', 'floor_time_limit'), service.longestTalk).unref(),
  };
  room.talk = talk;
  if (earlier && earlier.member !== member) {
    const { socket, person } = earlier.member;
    if (isEmergency) socket.emit('ptt-floor-busy', { ...floorState(room, talk), reason_code: 'sos_priority_active' });
    // They speak on another device of their own now.
    else if (person === member.person) socket.emit('ptt-floor-released', floorState(room, earlier));
    else socket.emit('ptt-floor-taken', floorState(room, talk));
  }
  for (const other of room.members.values()) {
    if (other === member) continue;
    const because = whatOutranks(talk.priority, other.priority);
    other.socket.emit('user-pushed-ptt-button', { ...floorState(room, talk), because });
  }
  return talk;
}

/** The speaker knows that they let go; any other end they hear by an event of its own. */
export function endTalk(room: Room, event?: 'ptt-floor-released' | 'ptt-floor-denied', why?: string): void {
  const { talk } = room;
  if (!talk) return;
  clearTimeout(talk.limit);
  room.talk = null;
  if (event) talk.member.socket.emit(event, { ...floorState(room, talk), reason_code: why });
  tell(room, 'user-released-ptt-button', floorState(room, talk), talk.member);
}

export const floorState = (room: Room, { member, priority, generation }: Talk) => ({
  ...nameOf(member, room),
  priority,
  floor_generation: generation,
});

const priorityIn = (room: Room, { person, priority }: Member): number =>
  room.alerts.has(person.id) ? emergency : priority;

function busyBecauseOf(talk: Talk, { priority }: Member, room: Room) {
  return {
    status: 'busy',
    socket_id: talk.member.socket.id,
    speaker_name: talk.member.name,
    holder_priority: talk.priority,
    because: whatOutranks(talk.priority, priority),
    ...(room.alerts.has(talk.member.person.id) && { reason_code: 'sos_priority_active' }),
  };
}

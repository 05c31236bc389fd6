/*
 * Answers the requests that start and end an SOS, and keeps the running alerts of a room under the
 * id of the person. A start wakes the members who are away, is told to the room and normally takes
 * the floor; an end takes all this back. Because an alert belongs to a person and not to a
 * connection, `tellAlerts` moves it when its owner comes back on a new one.
 */
import { readText } from '../../src/host/readers.ts';
import { notePosition } from '../map/positions.ts';
import type { WakeNews } from '../wake/records.ts';
import { takeBack, wake } from '../wake/wakeEvents.ts';
import { endTalk, floorState, giveFloor } from './floor.ts';
import { readPlace } from './places.ts';
import { type Alert, type Member, type Room, tell } from './Room.ts';
import { type Answers, refusal } from './requests.ts';
import type { VoiceService } from './VoiceService.ts';
import { speakToAll } from './whispers.ts';

export const sosAnswers: Answers = {
  'ptt-start-sos'({ service, member, room, payload }) {
    if (!service.may(member, 'sos')) return refusal('sos_not_allowed');
    const { person, name, socket } = member;
    const requestId = readText(payload.request_id) ?? '';
    const told = readPlace(payload.location);
    if (told) notePosition(service.organisation, person, told);
    // An SOS that is sent again after a lost connection comes without its place.
    const place = told ?? room.alerts.get(person.id)?.place;
    const alert = { socketId: socket.id, name, requestId, place };
    // Has to be asked before `keepAlert` stores the new alert. An SOS that is sent again finds the
    // earlier one here and wakes nobody twice.
    if (!room.alerts.has(person.id)) wakeThoseAway(service, room, member);
    keepAlert(room, person.id, alert);
    speakToAll(member, 'sos');
    // Only an explicit `false` spares a running talk. On a silent channel there is nothing to
    // interrupt, so `interrupt_floor: false` makes no difference there.
    const mayCutIn = !room.talk || payload.interrupt_floor !== false;
    if (mayCutIn && room.hard.sosHasNoFloor) endTalk(room, 'ptt-floor-released', 'sos_priority_active');
    else if (mayCutIn) {
      const talk = giveFloor(service, room, member, requestId);
      // They have the floor without a press of the button.
      socket.emit('ptt-floor-granted', { ...floorState(room, talk), request_id: requestId });
    }
    tell(room, 'ptt-start-sos', alertState(room, alert));
    return { status: 'granted', request_id: requestId };
  },

  'ptt-end-sos'({ service, member: { person, name, socket }, room, payload }) {
    const running = room.alerts.get(person.id);
    room.alerts.delete(person.id);
    // The same text that `wakeThoseAway` gives its events: `sos:7:12` for person 12 on channel 7.
    // If the two differed, the events would stay pending.
    takeBack(service.organisation, `sos:${room.id}:${person.id}`);
    // Also one that is over: they tell it again for somebody who was away.
    const requestId = readText(payload.request_id) ?? '';
    const alert = running ?? { socketId: socket.id, name, requestId, place: undefined };
    tell(room, 'ptt-end-sos', alertState(room, alert));
    // Somebody else's talk goes on, and so does the person's own if no alert was running.
    if (running && room.talk?.member.person === person) endTalk(room, 'ptt-floor-released', 'sos_ended');
    return { status: 'ended' };
  },
};

/** Whoever comes hears of the alerts that are running. Their own follows them to their new connection. */
export function tellAlerts(room: Room, { socket, person, name }: Member): void {
  if (room.hard.alertsAreToldOnce) return;
  const own = room.alerts.get(person.id);
  // The alert names a connection that has left the room, so it moves to this one. While the older
  // connection is still there it keeps the alert, and the loop below tells this one of it.
  if (own && !room.members.has(own.socketId)) {
    const alert = { ...own, name, socketId: socket.id };
    keepAlert(room, person.id, alert);
    tell(room, 'ptt-start-sos', alertState(room, alert));
  }
  for (const alert of room.alerts.values()) {
    // An alert that was moved just above carries this socket's id and has already been told to the
    // room.
    if (alert.socketId !== socket.id) socket.emit('ptt-start-sos', alertState(room, alert));
  }
}

/** Those who are on the channel hear of it there. */
function wakeThoseAway(service: VoiceService, room: Room, { person, name }: Member): void {
  const { organisation } = service;
  const here = [...room.members.values()].map((one) => one.person.id);
  // A channel that is not found has no members to wake.
  const members = organisation.channels.find(({ id }) => id === room.id)?.members ?? [];
  const news: WakeNews = {
    kind: 'sos',
    title: `${name} needs help`,
    body: 'Emergency on your channel.',
    say: { key: 'sos.field', name },
    channel_id: room.id,
    actor_user_id: person.id,
  };
  for (const id of members.filter((one) => !here.includes(one))) {
    wake({ organisation, signaling: service }, { id }, news, `sos:${room.id}:${person.id}`);
  }
}

/** Each person has one at most. */
function keepAlert(room: Room, personId: number, alert: Alert): void {
  const earlier = room.alerts.get(personId);
  room.alerts.set(personId, alert);
  // The end is told under the earlier socket id. Callers tell the new alert afterwards, so the
  // room hears the old one end before the new one starts.
  if (!earlier || earlier.socketId === alert.socketId || room.hard.alertsAreToldOnce) return;
  tell(room, 'ptt-end-sos', alertState(room, earlier));
}

const alertState = ({ id }: Room, { socketId, name, requestId, place }: Alert) => ({
  room: id,
  name,
  socket_id: socketId,
  request_id: requestId,
  location: place,
});

/*
 * Brings members into a room and out of it, and tells the others. `join` puts a member on the list
 * and answers at once, while `letIn` opens their sound in the background and then sends
 * `joined-room` with the state of the room. Because of that gap a member can be in a room without
 * media, or leave before it is ready, and `letIn` checks for both. `hush` is the common end of all
 * sound, used for leaving as well as for joining again.
 */
import { readText } from '../../src/host/readers.ts';
import { endTalk, floorState, priorityOf } from './floor.ts';
import { closeMedia, endStream, openMedia } from './media.ts';
import { type Member, nameOf, type Room, tell } from './Room.ts';
import { type Answers, done, refusal } from './requests.ts';
import { whyRevoked } from './rights.ts';
import { tellAlerts } from './sos.ts';
import type { VoiceService } from './VoiceService.ts';
import { endWhisper, whispererTo } from './whispers.ts';

export const roomAnswers: Answers = {
  'ptt-leave-channel'({ service, member }) {
    leave(service, member);
    return done;
  },

  'ptt-sync-state'({ service, member, room }) {
    // In the room but without sound: it is still being opened, or it was lost.
    if (!member.media) return { ...refusal('no_session'), rejoin_required: true };
    return {
      ok: true,
      producers: streamsFor(service, member, room),
      floor_holder: room.talk ? floorState(room, room.talk) : undefined,
      whispering_to: member.whispersTo?.socket.id ?? '',
      whispered_by: whispererTo(member, room)?.socket.id ?? '',
    };
  },
};

/** An admission opens one channel. The answer says only that it does: the way in follows as `joined-room`. */
export function join(service: VoiceService, member: Member, payload: Readonly<Record<string, unknown>>) {
  const { admission, person, socket } = member;
  const id = readText(payload.room)?.trim();
  // A missing room fails here too, since it cannot equal the admission's channel. The admission is
  // examined anew, as it may have been revoked after the connection was made.
  if (id === 'presence' || id !== admission.channelId || whyRevoked(service.organisation, admission)) {
    return refusal('channel_mismatch');
  }
  // A name of nothing but spaces counts as none and gives way to the person's own.
  member.name = readText(payload.name)?.trim() || person.name;
  member.priority = priorityOf(person);
  const room = service.roomFor(id);
  // Whoever lost their sound joins once more; to the others they never left.
  if (member.room) hush(room, member);
  else {
    member.room = room;
    room.members.set(socket.id, member);
    tell(room, 'new-participant-joined', recordOf(service, member), member);
  }
  // Not awaited, so the answer need not wait for the transports. `letIn` catches failures itself,
  // as nobody here would.
  void letIn(service, member, room);
  return room.hard.joinsAreToldLoosely || done;
}

export function leave(service: VoiceService, member: Member): void {
  const { room, socket } = member;
  if (!room) return;
  // Comes before the member is taken off the list, so the others hear that floor and stream have
  // ended before they hear of the leaving.
  hush(room, member);
  member.room = null;
  member.handRaised = false;
  room.members.delete(socket.id);
  tell(room, 'peer-disconnected', recordOf(service, member));
  // An empty room with an alert still running is kept, or the alert would be lost with it.
  if (room.members.size === 0 && room.alerts.size === 0) service.closeRoom(room);
}

async function letIn(service: VoiceService, member: Member, room: Room): Promise<void> {
  try {
    const { media, told } = await openMedia(service, room, member);
    // They left while the transports were being made. `leave` found no media to close, so that
    // falls to this line.
    if (member.room !== room) return closeMedia(media);
    // A second request may have come before the first was through.
    hush(room, member);
    // Set before `joined-room` is sent: an app may use its transports as soon as it knows them,
    // and the requests compare ids with this field.
    member.media = media;
    member.socket.emit('joined-room', {
      room: room.id,
      my_priority: member.priority,
      iceServers: service.iceServers,
      ...told,
      floor_holder: room.talk ? floorState(room, room.talk) : undefined,
      existingPeers: (room.hard.joinsAreToldLoosely ? [...room.members.values()] : others(room, member)).map(
        (one) => recordOf(service, one),
      ),
      existingProducers: streamsFor(service, member, room),
    });
    tellAlerts(room, member);
  } catch (error) {
    // Once they are gone, a failure to open their sound concerns nobody, and the room they left
    // must not be left twice.
    if (member.room !== room) return;
    service.report(error);
    // Without sound they cannot stay on the list, where the others would take them for present.
    leave(service, member);
    member.socket.emit('ptt-error', { code: 'service_unavailable' });
  }
}

/** Ends whatever somebody says and hears. */
export function hush(room: Room, member: Member): void {
  // Both sides of whispering are ended: the one that this member hears and the one that they
  // speak.
  const whisperer = whispererTo(member, room);
  if (whisperer) endWhisper(whisperer, 'not_on_channel');
  endWhisper(member);
  // Compares the connection and not the person: somebody who speaks on a second device keeps the
  // floor there.
  if (room.talk?.member === member) endTalk(room);
  if (!member.media) return;
  // Has to come before the transports close, as only `endStream` tells the others that the stream
  // is over.
  endStream(room, member, member.media);
  closeMedia(member.media);
  // A stream still being made for the old media sees this change and is closed when it is ready.
  member.media = null;
}

const others = ({ members }: Room, member: Member): Member[] =>
  [...members.values()].filter((other) => other !== member);

/** What somebody can hear: themselves only where the service is a hard one. */
function streamsFor(service: VoiceService, member: Member, room: Room) {
  // Without the right to listen the list is empty, and the rest of the welcome is sent as usual.
  if (!service.may(member, 'listen')) return [];
  const heard = room.hard.ownStreamsAreTold ? [...room.members.values()] : others(room, member);
  return heard.flatMap((other) =>
    other.media?.producerId ? { ...nameOf(other, room), producer: other.media.producerId } : [],
  );
}

/**
 * One shape for the welcome, for newcomers and for those who leave, so an app can match them by
 * `socket_id`.
 */
function recordOf({ origin }: VoiceService, member: Member) {
  const { socket, name, person } = member;
  return {
    socket_id: socket.id,
    name,
    account_id: person.id,
    avatar_url: `${origin}/api/customer/v1/profile/avatar/${person.id}?v=0`,
    hand_raised: member.handRaised,
    audio_muted: member.audioMuted,
    whisper_closed: member.whisperClosed,
    link_quality: member.linkQuality,
    link_protocol: member.linkProtocol,
  };
}

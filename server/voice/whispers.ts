import { readText } from '../../src/host/readers.ts';
import { type Member, nameOf, type Room } from './Room.ts';
import { type Answers, done, refusal } from './requests.ts';

export const whisperAnswers: Answers = {
  async 'ptt-whispering'({ service, member, room, payload }) {
    const target = room.members.get(readText(payload.target) ?? '');
    const { media } = member;
    if (!service.may(member, 'whisper')) return refusal('whisper_not_allowed');
    if (!target?.media || target === member) return refusal('not_on_channel');
    if (!takesWhispers(target)) return refusal('whisper_closed');
    if ((whispererTo(target, room) ?? member) !== member) return refusal('busy');
    if (!media?.producerId) return refusal('no_stream');

    endWhisper(member);
    member.whispersTo = target;
    await media.router.whisper(media.sendTransportId, target.media.receiveTransportId);
    // It may have ended while the others' sound was switched off.
    if (member.whispersTo === target) {
      const whisper = { ...nameOf(member, room), target: target.socket.id, producer_id: media.producerId };
      target.socket.emit('ptt-whispering', whisper);
    }
    return done;
  },

  'ptt-end-whispering'({ member }) {
    endWhisper(member);
    return done;
  },
};

/**
 * With a reason it is the service that ends the whisper, and the whisperer has to be told. What still comes of them was
 * for one alone, and may come late: nobody hears them before they speak to all.
 */
export function endWhisper(member: Member, reason = ''): void {
  const { room, whispersTo: target, media } = member;
  if (!room || !target) return;
  member.whispersTo = null;
  media?.router.whisper(media.sendTransportId, '');
  const ended = { room: room.id, socket_id: member.socket.id, target: target.socket.id, reason };
  target.socket.emit('ptt-end-whispering', ended);
  if (reason) member.socket.emit('ptt-end-whispering', ended);
}

export function speakToAll(member: Member, reason: 'talking' | 'sos'): void {
  endWhisper(member, reason);
  const { media } = member;
  media?.router.whisper(media.sendTransportId, null);
}

export const whispererTo = (member: Member, { members }: Room): Member | undefined =>
  [...members.values()].find(({ whispersTo }) => whispersTo === member);

const takesWhispers = ({ whisperClosed, person }: Member): boolean =>
  !whisperClosed && person.profile.acceptsWhisper;

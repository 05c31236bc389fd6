/*
 * Passes small messages and signs between the members of a room, under the same event name by
 * which they came in. Text needs a right that is asked for at each message; the signs need none.
 * Some signs are also kept on the member, because people who join later are shown them.
 */
import { readText } from '../../src/host/readers.ts';
import { nameOf, tell } from './Room.ts';
import { type Answers, done, refusal, type VoiceRequest } from './requests.ts';

/** What members tell each other. */
export const messageAnswers: Answers = {
  'ptt-message'(request) {
    if (!request.service.may(request.member, 'write')) return refusal('channel_chat_not_allowed');
    return passOn(request, { message: readText(request.payload.message) ?? '' });
  },

  'ptt-private-message'({ event, service, member, room, payload }) {
    // The receiver is named by socket id and looked up in this room only, so nobody on another
    // channel can be reached.
    const receiver = room.members.get(readText(payload.receiver) ?? '');
    if (!service.may(member, 'writePrivately')) return refusal('private_chat_not_allowed');
    if (!receiver) return refusal('not_on_channel');
    const message = readText(payload.message) ?? '';
    // The sender gets a copy too. The set keeps a message to oneself from arriving twice.
    for (const { socket } of new Set([receiver, member])) {
      socket.emit(event, { ...nameOf(member, room), message, receiver: receiver.socket.id });
    }
    return done;
  },

  'ptt-reaction': (request) => passOn(request, { reaction: readText(request.payload.reaction) ?? '' }),

  'ptt-speaker-status': (request) => passOn(request, { status: request.payload.status === true }),

  'ptt-hand-status'(request) {
    const status = request.payload.status === true;
    // Kept for newcomers; leaving the room lowers the hand again.
    request.member.handRaised = status;
    return passOn(request, { status });
  },

  'ptt-whisper-status'(request) {
    // Here `true` means open to whispers, the reverse of the field: a status of true stores
    // `whisperClosed` as false. In `ptt-listen-status` the value is stored as it comes.
    const status = request.payload.status === true;
    request.member.whisperClosed = !status;
    return passOn(request, { status });
  },

  'ptt-listen-status'(request) {
    const audio_muted = request.payload.audio_muted === true;
    const whisper_closed = request.payload.whisper_closed === true;
    Object.assign(request.member, { audioMuted: audio_muted, whisperClosed: whisper_closed });
    return passOn(request, { audio_muted, whisper_closed });
  },

  'ptt-link-quality'(request) {
    const quality = readText(request.payload.quality) ?? '';
    const protocol = readText(request.payload.protocol) ?? '';
    Object.assign(request.member, { linkQuality: quality, linkProtocol: protocol });
    return passOn(request, { quality, protocol });
  },
};

/** To everybody: people's own words come back to them like anybody else's. */
function passOn({ event, member, room }: VoiceRequest, news: object) {
  // `news` is put together by the handlers above and not copied from the payload, so a name or
  // socket id sent along cannot replace the real sender's.
  tell(room, event, { ...nameOf(member, room), ...news });
  return done;
}

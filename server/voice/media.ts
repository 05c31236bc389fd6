/*
 * Carries out the members' requests to send and receive sound through a mediasoup router that the
 * room shares. Joining calls `openMedia`, which makes one transport for sending and one for
 * receiving; the app then connects them, produces a stream on the first and consumes others'
 * streams on the second. The ids of both, and of the one stream a member may have open, are kept
 * in `member.media`, and requests naming another transport are refused. That object is replaced
 * when a member joins again, so code that awaits has to check that it still holds the current one.
 */
import type { DtlsParameters, RtpCapabilities, RtpParameters } from 'mediasoup/types';
import { readObject, readText } from '../../src/host/readers.ts';
import { type Member, type MemberMedia, nameOf, type Room, tell } from './Room.ts';
import { type Answers, done, refusal } from './requests.ts';
import type { VoiceService } from './VoiceService.ts';

/** The members' ways to the room's sound. Nobody reaches anybody else's. */
export const mediaAnswers: Answers = {
  async 'ptt-connect-transport'({ member: { media }, payload }) {
    const { transportId, dtlsParameters } = payload;
    // Without media, a missing `transportId` would equal the missing ids and count as own. The
    // check for `media` below is what stops that.
    const isOwn = transportId === media?.sendTransportId || transportId === media?.receiveTransportId;
    if (!media || !isOwn || !isDtlsParameters(dtlsParameters)) return refusal('request_malformed');
    await media.router.connect(String(transportId), dtlsParameters);
    return { result: true };
  },

  async 'ptt-create-producer'({ member, room, payload: { transportId, kind, rtpParameters } }) {
    const { media } = member;
    if (!media || transportId !== media.sendTransportId || !isRtpParameters(rtpParameters)) {
      return refusal('request_malformed');
    }
    // An app that opened its microphone anew says nothing of the stream before.
    endStream(room, member, media);
    const producerId = await media.router.produce(
      media.sendTransportId,
      kind === 'video' ? kind : 'audio',
      rtpParameters,
    );
    // While the router was at work the member may have left or joined again, and `member.media` is
    // then null or another object. Nobody would ever close this stream, so it is closed here.
    if (member.media !== media) {
      media.router.closeProducer(producerId);
      return refusal('not_on_channel');
    }
    // Another one may have come while this one was made.
    endStream(room, member, media);
    // Set only after `endStream`, which closes whatever id it finds here and would otherwise end
    // the new stream.
    media.producerId = producerId;
    tell(room, 'ptt-new-producer', { ...nameOf(member, room), producerId }, member);
    // `tell` was given the member as the one to pass over, so their own announcement is sent
    // separately.
    if (room.hard.ownStreamsAreTold) member.socket.emit('ptt-new-producer', { room: room.id, producerId });
    return { id: producerId };
  },

  async 'ptt-create-consumer'({ service, member, payload }) {
    const { media } = member;
    const { transportId, rtpCapabilities } = payload;
    const producerId = readText(payload.producerId) ?? '';
    if (!media || transportId !== media.receiveTransportId || !isRtpCapabilities(rtpCapabilities)) {
      return refusal('request_malformed');
    }
    // The right is checked when a stream is asked for, not just at the join, as it may have been
    // withdrawn since.
    if (!service.may(member, 'listen')) return refusal('listening_not_allowed');
    if (!media.router.canBeHeard(producerId)) return refusal('stream_ended');
    return media.router.consume(media.receiveTransportId, producerId, rtpCapabilities);
  },

  'ptt-close-consumer'({ member: { media }, payload }) {
    // Closing what is no longer there is no error: without media nothing happens, and the answer
    // is the same.
    media?.router.stopListening(media.receiveTransportId, readText(payload.producerId) ?? '');
    return done;
  },
};

/** A member's ways in and out, and what their app needs to build its ends. */
export async function openMedia(service: VoiceService, room: Room, { person }: Member) {
  // Kept before it is awaited, so that two members who join at the same moment share one router.
  // On separate routers they could not hear each other.
  room.router ??= service.openRouter(room);
  const router = await room.router;
  const open = async () => {
    const transport = await router.createTransport();
    const iceCandidates = await service.candidatesFor(person, transport.iceCandidates);
    return { ...transport, iceCandidates };
  };
  const [send, receive] = await Promise.all([open(), open()]);
  const media: MemberMedia = {
    router,
    sendTransportId: send.id,
    receiveTransportId: receive.id,
    producerId: null,
  };
  // The media is handed back and not yet set on the member: the caller first has to see whether
  // they are still in the room.
  return {
    media,
    told: {
      routerRtpCapabilities: router.rtpCapabilities,
      sendTransportOptions: send,
      recvTransportOptions: receive,
    },
  };
}

/**
 * Tells nobody. To let the others know that a stream is over, call `endStream` before this.
 */
export function closeMedia({ router, sendTransportId, receiveTransportId }: MemberMedia): void {
  router.closeTransport(sendTransportId);
  router.closeTransport(receiveTransportId);
}

export function endStream(room: Room, member: Member, media: MemberMedia): void {
  const { router, producerId } = media;
  if (!producerId) return;
  // Cleared before anything else, so a second call finds no stream and the end is told once.
  media.producerId = null;
  router.closeProducer(producerId);
  tell(
    room,
    'producer-closed',
    { room: room.id, socket_id: member.socket.id, producer_id: producerId },
    member,
  );
}

/** The app keeps the streams in mind, and may ask for them again. */
export function stopListening({ media, socket }: Member, room: Room): void {
  // Ends what the member hears but leaves the transports open, so listening can start again
  // without a new join.
  for (const producer_id of media?.router.heardBy(media.receiveTransportId) ?? []) {
    media?.router.stopListening(media.receiveTransportId, producer_id);
    socket.emit('ptt-stop-listening', { room: room.id, producer_id });
  }
}

// mediasoup itself checks what is inside.
const hasList = (value: unknown, key: string) => Array.isArray(readObject(value)?.[key]);
const isDtlsParameters = (value: unknown): value is DtlsParameters => hasList(value, 'fingerprints');
/**
 * Only the outer shape is tested: `{ codecs: [] }` passes, while `{ codecs: 'opus' }` or a missing
 * value does not.
 */
const isRtpParameters = (value: unknown): value is RtpParameters => hasList(value, 'codecs');
const isRtpCapabilities = (value: unknown): value is RtpCapabilities => hasList(value, 'codecs');

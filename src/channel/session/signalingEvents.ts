/*
 * Maps the name of an event from the voice service to the part of the stay that deals with it. An
 * entry picks its part from the stay it is handed and passes the payload on unread, so the table
 * keeps no state and one copy serves any number of stays. Some names don't lead where one might
 * look first: whispers have no entry for a member who leaves, since 'peer-disconnected' goes to
 * the roster.
 */
import type { ChannelStay } from './ChannelStay.ts';

/**
 * The payload is unknown because it comes from outside, and the part that takes it has to read it
 * with care. Nothing is handed back to the caller: joinedRoom's result is dropped on purpose with
 * `void`, so whoever calls a handler can't wait for the joining to finish.
 */
type Handle = (stay: ChannelStay, payload: unknown) => void;

/** What the voice service tells of a channel, and which part of the stay there takes it. */
export const signalingEvents: Readonly<Record<string, Handle>> = {
  'ptt-message': ({ messages }, message) => messages.messageArrived(message),
  'ptt-private-message': ({ messages }, message) => messages.privateMessageArrived(message),
  'joined-room': ({ answer }, joined) => void answer.joinedRoom(joined),
  'ptt-speaker-status': ({ messages }, status) => messages.micStatusArrived(status),
  'ptt-whispering': ({ whispers }, whisper) => whispers.whisperArrived(whisper),
  'ptt-end-whispering': ({ whispers }, whisper) => whispers.whisperWasEnded(whisper),
  'ptt-start-sos': ({ alerts }, alert) => alerts.started(alert),
  'ptt-end-sos': ({ alerts }, alert) => alerts.ended(alert),
  'user-location': ({ location }, member) => location.locationArrived(member),
  'ptt-whisper-status': ({ whispers }, status) => whispers.whisperStatusArrived(status),
  'ptt-hand-status': ({ messages }, status) => messages.handStatusArrived(status),
  'ptt-reaction': ({ messages }, reaction) => messages.reactionArrived(reaction),
  'ptt-listen-status': ({ speakers }, status) => speakers.listenStatusArrived(status),
  'ptt-link-quality': ({ watches }, report) => watches.linkReportArrived(report),
  'new-participant-joined': ({ roster }, member) => roster.memberJoined(member),
  'producer-closed': ({ speakers }, producer) => speakers.producerClosed(producer),
  'ptt-stop-listening': ({ speakers }, producer) => speakers.stopListening(producer),
  'peer-disconnected': ({ roster }, member) => roster.memberLeft(member),
  'ptt-error': ({ rebuilding }, refusal) => rebuilding.serviceRefused(refusal),
  'ptt-new-producer': ({ speakers }, producer) => speakers.producerAppeared(producer),
  'user-released-ptt-button': ({ floorEvents }, holder) => floorEvents.memberReleased(holder),
  'user-pushed-ptt-button': ({ floorEvents }, holder) => floorEvents.memberPushed(holder),
  'ptt-floor-granted': ({ floorEvents }, floor) => floorEvents.floorGranted(floor),
  'ptt-floor-busy': ({ floorEvents }, floor) => floorEvents.floorBusy(floor),
  'ptt-floor-denied': ({ floorEvents }, floor) => floorEvents.floorDenied(floor),
  'ptt-floor-released': ({ floorEvents }, floor) => floorEvents.floorReleased(floor),
  'ptt-standing-changed': ({ floorEvents }, standing) => floorEvents.standingChanged(standing),
  'ptt-floor-taken': ({ floorEvents }, floor) => floorEvents.floorTaken(floor),
};

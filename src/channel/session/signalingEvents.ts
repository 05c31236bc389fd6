import { liveEventNames } from '../../account/contract/LiveEvent.ts';
import type { VoiceSession } from './VoiceSession.ts';

type Handle = (payload: unknown) => void;

/** What the voice service tells, and which part takes it. */
export function signalingEvents({
  alerts,
  answer,
  floorEvents,
  liveState,
  location,
  messages,
  rebuilding,
  roster,
  speakers,
  watches,
  whispers,
}: VoiceSession): Record<string, Handle> {
  const live = liveEventNames.map((name): [string, Handle] => [
    name,
    (event) => liveState.handle(name, event),
  ]);
  return {
    ...Object.fromEntries(live),
    'ptt-message': (message) => messages.messageArrived(message),
    'ptt-private-message': (message) => messages.privateMessageArrived(message),
    'joined-room': (joined) => answer.joinedRoom(joined),
    'ptt-speaker-status': (status) => messages.micStatusArrived(status),
    'ptt-whispering': (whisper) => whispers.whisperArrived(whisper),
    'ptt-end-whispering': (whisper) => whispers.whisperWasEnded(whisper),
    'ptt-start-sos': (alert) => alerts.started(alert),
    'ptt-end-sos': (alert) => alerts.ended(alert),
    'user-location': (member) => location.locationArrived(member),
    'ptt-whisper-status': (status) => whispers.whisperStatusArrived(status),
    'ptt-hand-status': (status) => messages.handStatusArrived(status),
    'ptt-reaction': (reaction) => messages.reactionArrived(reaction),
    'ptt-listen-status': (status) => speakers.listenStatusArrived(status),
    'ptt-link-quality': (report) => watches.linkReportArrived(report),
    'new-participant-joined': (member) => roster.memberJoined(member),
    'producer-closed': (producer) => speakers.producerClosed(producer),
    'ptt-stop-listening': (producer) => speakers.stopListening(producer),
    'peer-disconnected': (member) => roster.memberLeft(member),
    'ptt-error': (refusal) => rebuilding.serviceRefused(refusal),
    'ptt-new-producer': (producer) => speakers.producerAppeared(producer),
    'user-released-ptt-button': (holder) => floorEvents.memberReleased(holder),
    'user-pushed-ptt-button': (holder) => floorEvents.memberPushed(holder),
    'ptt-floor-granted': (floor) => floorEvents.floorGranted(floor),
    'ptt-floor-busy': (floor) => floorEvents.floorBusy(floor),
    'ptt-floor-denied': (floor) => floorEvents.floorDenied(floor),
    'ptt-floor-released': (floor) => floorEvents.floorReleased(floor),
    'ptt-standing-changed': (standing) => floorEvents.standingChanged(standing),
    'ptt-floor-taken': (floor) => floorEvents.floorTaken(floor),
  };
}

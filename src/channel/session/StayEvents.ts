import { BehaviorSubject, Subject } from 'rxjs';
import { LinkReading } from '../../network/LinkWatch.ts';
import type { PttFloorControlState } from '../PttFloorControlState.ts';
import type {
  HandStatusEvent,
  MicStatusEvent,
  ProducerInfo,
  PttReactionEvent,
  WhisperStatusEvent,
} from '../records/channelEvents.ts';
import type { Participant } from '../records/Participant.ts';
import type { PrivatePttMessage } from '../records/PrivatePttMessage.ts';
import type { PttMessage } from '../records/PttMessage.ts';
import type { ReceiveUsersLocations } from '../records/ReceiveUsersLocations.ts';
import type { SosModel } from '../records/SosModel.ts';
import type { WhisperModel } from '../records/WhisperModel.ts';
import type { VoiceWay } from '../sound/VoiceWay.ts';

/** Whose connection was told of; the member in the list of participants knows more. */
export interface PeerLinkReport {
  readonly name: string;
}

/** Everything that a stay on a channel tells. */
export class StayEvents {
  /** The channel was joined, or joined again after a break. */
  readonly joinedRoom = new Subject<void>();
  /** The channel's sound is gone, whatever became of the connection. `joinedRoom` tells when it is back. */
  readonly soundLost = new Subject<void>();
  /** The voice of another member was fetched, and is heard as soon as they speak. */
  readonly voiceArrived = new Subject<void>();
  readonly handStatusEvents = new Subject<HandStatusEvent>();
  readonly messages = new Subject<PttMessage>();
  readonly privateMessages = new Subject<PrivatePttMessage>();
  readonly locations = new Subject<readonly ReceiveUsersLocations[]>();
  /** The whisper that this person hears, while it lasts. */
  readonly whisperToMe = new BehaviorSubject<WhisperModel | null>(null);
  readonly whisperStatusEvents = new Subject<WhisperStatusEvent>();
  readonly micStatusEvents = new Subject<MicStatusEvent>();
  /** Another member took the floor, or gave it back. */
  readonly pushPtt = new Subject<ProducerInfo>();
  readonly releasePtt = new Subject<ProducerInfo>();
  /** Every state of the floor, of this person's own presses and of the others. */
  readonly floorControl = new Subject<PttFloorControlState>();
  /** Everybody's SOS that is running, after one began or ended. */
  readonly sosStarted = new Subject<readonly SosModel[]>();
  readonly sosEnded = new Subject<readonly SosModel[]>();
  /** Somebody who called for help has gone during a break, and whether that is over, nobody knows. */
  readonly callerLost = new Subject<SosModel>();
  readonly participantsUpdates = new Subject<readonly Participant[]>();
  /** What members have told of their hands, microphones and whispers counts no longer. */
  readonly marksForgotten = new Subject<void>();
  /** No other device is on the channel, be it their own or a colleague's. During a break, as it was before. */
  readonly isAlone = new BehaviorSubject(false);
  /** The person is off the channel, or on the way to another one: nobody is known to be with them. */
  readonly rosterForgotten = new Subject<void>();
  readonly reactions = new Subject<PttReactionEvent>();
  readonly peerLinkReports = new Subject<PeerLinkReport>();
  /** The socket id of the member to whom this person whispers. */
  readonly whisperingTo = new BehaviorSubject<string | null>(null);
  /** This person has begun a whisper or ended one, also where nobody has heard it. */
  readonly ownWhisper = new Subject<void>();
  readonly voiceWay = new BehaviorSubject<VoiceWay>('closed');
  readonly myLink = new BehaviorSubject<LinkReading>(LinkReading.unknown);
}

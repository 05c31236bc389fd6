import { BehaviorSubject, NEVER, type Observable } from 'rxjs';
import type { HandStatusEvent, MicStatusEvent, WhisperStatusEvent } from './records/channelEvents.ts';
import type { Participant } from './records/Participant.ts';
import type { PrivatePttMessage } from './records/PrivatePttMessage.ts';
import type { PttMessage } from './records/PttMessage.ts';
import type { ReceiveUsersLocations } from './records/ReceiveUsersLocations.ts';
import type { UserGeoLocation } from './records/UserGeoLocation.ts';
import type { WhisperModel } from './records/WhisperModel.ts';

/** What the state holders hear from the channel that the person is on, and what they ask of it. */
export interface SocketRepository {
  readonly messages: Observable<PttMessage>;
  readonly privateMessages: Observable<PrivatePttMessage>;
  /** Everybody on the channel, whenever somebody comes, goes or is reached in another way. */
  readonly participantsUpdates: Observable<readonly Participant[]>;
  readonly micStatusEvents: Observable<MicStatusEvent>;
  readonly handStatusEvents: Observable<HandStatusEvent>;
  readonly whisperStatusEvents: Observable<WhisperStatusEvent>;
  /** Somebody whispers to this person, until `whisperEnded`. */
  readonly whisperStarted: Observable<WhisperModel>;
  readonly whisperEnded: Observable<unknown>;
  /** The socket id of the member to whom this person whispers. */
  readonly whisperingTo: BehaviorSubject<string | null>;
  readonly locations: Observable<readonly ReceiveUsersLocations[]>;

  message(room: string, name: string, socketId: string, text: string): void;
  privateMessage(text: string, receiver: string): void;
  startRecord(): void;
  stopRecord(): void;
  pttWhispering(socketId: string): void;
  endPttWhispering(): void;
  sendLocation(position: Pick<UserGeoLocation, 'latitude' | 'longitude'>): void;
}

/** Stands in until the app can connect to a channel: nobody is there, and nothing is sent. */
export const noSocketRepository: SocketRepository = {
  messages: NEVER,
  privateMessages: NEVER,
  participantsUpdates: NEVER,
  micStatusEvents: NEVER,
  handStatusEvents: NEVER,
  whisperStatusEvents: NEVER,
  whisperStarted: NEVER,
  whisperEnded: NEVER,
  whisperingTo: new BehaviorSubject<string | null>(null),
  locations: NEVER,
  message() {},
  privateMessage() {},
  startRecord() {},
  stopRecord() {},
  pttWhispering() {},
  endPttWhispering() {},
  sendLocation() {},
};

declare module '../services.ts' {
  interface ServiceTypes {
    SocketRepository: SocketRepository;
  }
}

import type { AccountRepositoryException } from '../account/contract/AccountRepositoryException.ts';
import type { PositionFix } from '../host/PositionFix.ts';
import { ServiceKey } from '../services.ts';
import type { PttFloorControlState } from './PttFloorControlState.ts';
import type { Participant } from './records/Participant.ts';
import type { SosModel } from './records/SosModel.ts';
import type { SessionEvents } from './session/SessionEvents.ts';
import type { SosCalls } from './session/SosCalls.ts';

/** Everything that the channel tells. */
type ChannelEvents = Pick<SessionEvents, keyof SessionEvents>;

/** What the state holders hear from the channel that the person is on, and what they ask of it. */
export interface SocketRepository extends ChannelEvents {
  /** Null without a connection. */
  readonly socketId: string | null;
  /** Also that of an earlier connection. */
  isOwnSocket(id: string | null): boolean;
  readonly participants: readonly Participant[];
  readonly currentFloorState: PttFloorControlState;
  /** This person's own call for help. `ownSos` tells what becomes of it. */
  readonly sos: Pick<
    SosCalls,
    | 'takesTheMicrophone'
    | 'isOnTheAir'
    | 'isCarried'
    | 'room'
    | 'leavesItsAlert'
    | 'isLeftElsewhere'
    | 'endTheOneElsewhere'
    | 'takeUp'
    | 'countDown'
    | 'sosStart'
    | 'sosEnd'
    | 'noChannelComes'
  >;
  /** The calls for help that run on the channel, but for this person's. */
  readonly colleaguesSos: readonly SosModel[];
  /** This person calls for help from another device, and is looked for there. */
  readonly isMyPlaceElsewhere: boolean;

  /** Gets the admission that opens the voice service for a channel. `connect` needs one. */
  requestRtcAdmission(channelId: string): Promise<void>;
  connect(): Promise<void>;
  joinRoom(room: string, name: string): Promise<void>;
  leaveChannel(): void;
  /** Before another channel. Whoever has not chosen it takes their call for help along. */
  closeSocketForSwitch(why: { isTheirWish: boolean }): void;
  restoreJoinedSessionSnapshot(name: string, room: string): void;
  ensureChannelSession(): Promise<void>;

  /** Asks for the floor. The microphone opens when it is granted. */
  push(room: string, name: string): Promise<void>;
  /** Closes the microphone at once, and gives the floor back. */
  release(): Promise<void>;
  setVoicesVolume(volume: number): Promise<void>;

  /** False when it was not sent, null when nobody knows. */
  message(socketId: string, text: string): Promise<boolean | null>;
  /** False when it was not sent. */
  privateMessage(text: string, receiver: string): Promise<boolean>;
  handleStatus(room: string, name: string, socketId: string, status: boolean): void;
  tellWhetherWhispersAreOpen(): void;
  pttWhispering(socketId: string): void;
  endPttWhispering(): void;
  sendLocation(fix: PositionFix): void;
  sendReaction(reaction: string): void;

  /** Called when the channel can't be joined again. */
  onRejoinRefused: ((refusal: AccountRepositoryException) => unknown) | null;
  /** Called each time when it can't for now, and the person calls for help. */
  onSosKeptOut: (() => unknown) | null;
  /** Ends the connection of an account that leaves. */
  forget(): Promise<void>;
}

export const SocketRepository = new ServiceKey<SocketRepository>('SocketRepository');

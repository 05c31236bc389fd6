import type { Consumer, Device, Producer, Transport } from 'mediasoup-client/types';
import { AccountChoices } from '../../account/profile/AccountChoices.ts';
import type { PositionFix } from '../../host/PositionFix.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { activeChannel } from '../activeChannel.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { Participant } from '../records/Participant.ts';
import type { ReceiveUsersLocations } from '../records/ReceiveUsersLocations.ts';
import type { RoomProducer } from '../records/RoomProducer.ts';
import type { SosModel } from '../records/SosModel.ts';
import type { RtcAdmission } from './Admission.ts';
import type { SignalingSocket } from './SignalingSocket.ts';

/** What the parts of a session know together. What only one of them needs, it keeps to itself. */
export class SessionState {
  private readonly store: SharedPrefsStorageService;

  /** The connection to the voice service, also while it is being made or has failed. */
  socket: SignalingSocket | null = null;
  /** The session broke off and is to be made again. */
  reconnecting = false;
  /** Another network has taken over, and the connection over the former one has been dropped. */
  networkRecoveryInFlight = false;
  /** Set for a call, which has an admission of its own and leaves the talk channel's stored values alone. */
  callAdmission: RtcAdmission | null = null;

  /** The room that the person asked for; a lost session comes back to it. */
  wantedRoom: string | null = null;
  /** The room and name of the session that stands; null when none does. */
  currentRoom: string | null = null;
  currentName: string | null = null;
  /** The room that requests about sound name. It is known before the session stands. */
  mediaRoom = '';
  /** The request to join that waits for its acknowledgement. */
  joinRequest: { readonly room: string } | null = null;
  /** Decides whether this person may cut in on somebody. */
  myPriority: number | null = null;

  participants: readonly Participant[] = [];
  roomProducers: readonly RoomProducer[] = [];
  activeSos: readonly SosModel[] = [];
  locations: readonly ReceiveUsersLocations[] = [];

  /** This person has muted themselves. */
  isMute: boolean;

  device: Device | null = null;
  sendTransport: Transport | null = null;
  recvTransport: Transport | null = null;
  /** The microphone, and its way to the others. */
  localStream: MediaStream | null = null;
  producer: Producer | null = null;
  /** The others' voices, by the id of their producer. */
  readonly consumers = new Map<string, Consumer>();
  /** Goes up whenever the sound of a channel is closed. Whatever began before that stops. */
  mediaGeneration = 0;

  currentFloorState: PttFloorControlState = PttFloorControlState.idle;

  whispering = false;
  /** The socket id of the member who whispers to this person. */
  whisperedBy: string | null = null;
  /** During a whisper, the only voices that are heard; null when everybody is. */
  focusedProducers: ReadonlySet<string> | null = null;

  lastPosition: PositionFix | null = null;

  private readonly ownSocketIds = new Set<string>();

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
    this.isMute = store.getBoolValue('is_muted');
  }

  get isConnected(): boolean {
    return this.socket?.connected ?? false;
  }

  /** This person takes whispers. */
  get whisperStatus(): boolean {
    return AccountChoices.isOn(this.store, 'whisper');
  }

  get isCallSession(): boolean {
    return this.callAdmission !== null;
  }

  /** The talk channel that the person is on; empty when there is none. */
  get roomName(): string {
    return this.isCallSession ? '' : activeChannel(this.store);
  }

  /** Nobody comes on a channel without one, but a call can be taken before one was chosen. */
  get displayName(): string {
    return this.stored('display_name') || (this.isCallSession ? 'Caller' : '');
  }

  /** As the others know it. Between two connections, the last one's. */
  get socketId(): string {
    return this.stored('socket_id');
  }

  /** What breaks is noticed much later by the service: until then, it counts the old connection among the members. */
  rememberSocket(id: string): void {
    this.ownSocketIds.add(this.socketId).add(id);
  }

  /** Also one of this person's earlier connections, but none of another device of theirs. */
  isOwnSocket(id: string | null): boolean {
    return !!id && (this.isPresentSocket(id) || this.ownSocketIds.has(id));
  }

  /** Only an earlier one. */
  isFormerSocket(id: string | null): boolean {
    return !!id && !this.isPresentSocket(id) && this.ownSocketIds.has(id);
  }

  /** The room to which a lost session comes back. */
  get rejoinRoom(): string | null {
    return this.roomName || this.wantedRoom?.trim() || null;
  }

  /** There is a channel that the person is on, or wants to be. Without one, nothing is ever made again. */
  get hasActiveJoinSession(): boolean {
    return this.displayName !== '' && this.rejoinRoom !== null;
  }

  /** The session stands no longer; the next join asks for its room anew. */
  forgetCurrentRoom(): void {
    this.currentRoom = null;
    this.currentName = null;
    this.joinRequest = null;
  }

  private isPresentSocket(id: string): boolean {
    return id === this.socket?.id || id === this.socketId;
  }

  private stored(key: PlainKey): string {
    return this.store.getStringValue(key)?.trim() ?? '';
  }
}

import { AccountChoices } from '../../account/profile/AccountChoices.ts';
import type { PositionFix } from '../../host/PositionFix.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { joinedChannelId } from '../joinedChannelId.ts';
import type { FloorRequest } from '../sound/FloorRequests.ts';
import type { RtcAdmission } from './Admission.ts';
import type { SignalingSocket } from './SignalingSocket.ts';

/** An account's line to the voice service, and what goes with it from one channel to the next. */
export class Line {
  private readonly store: SharedPrefsStorageService;

  /** The connection to the voice service, also while it is being made or has failed. */
  socket: SignalingSocket | null = null;
  /** Set for a call, which has an admission of its own and leaves the talk channel's stored values alone. */
  callAdmission: RtcAdmission | null = null;
  /** The server's ways around firewalls. */
  iceServers: readonly RTCIceServer[] = [];

  /** Decides whether this person may cut in on somebody. */
  myPriority: number | null = null;
  /** This person has muted themselves. */
  isMute: boolean;
  lastPosition: PositionFix | null = null;
  /** The last request that was granted, and those since that were not refused. A release must name the right one. */
  mayHold: readonly FloorRequest[] = [];

  private readonly ownSocketIds = new Set<string>();

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
    this.isMute = store.getBoolValue('is_muted');
  }

  get isConnected(): boolean {
    return this.socket?.connected ?? false;
  }

  get isCallSession(): boolean {
    return this.callAdmission !== null;
  }

  /** This person takes whispers. */
  get whisperStatus(): boolean {
    return AccountChoices.isOn(this.store, 'whisper');
  }

  /** The talk channel that the person is on, as it is stored; empty when there is none. */
  get roomName(): string {
    return this.isCallSession ? '' : joinedChannelId(this.store);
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

  private isPresentSocket(id: string): boolean {
    return id === this.socket?.id || id === this.socketId;
  }

  private stored(key: PlainKey): string {
    return this.store.getStringValue(key)?.trim() ?? '';
  }
}

import type { AccountRepositoryException } from '../account/contract/AccountRepositoryException.ts';
import type { PositionFix } from '../host/PositionFix.ts';
import type { LinkReading } from '../network/LinkWatch.ts';
import { quietly } from '../network/quietly.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PttFloorControlState } from './PttFloorControlState.ts';
import type { Participant } from './records/Participant.ts';
import type { SosModel } from './records/SosModel.ts';
import type { RtcAdmissionRequester } from './session/Admission.ts';
import { passOn } from './session/passOn.ts';
import { SessionEvents } from './session/SessionEvents.ts';
import { type SessionOwner, type SessionSurroundings, VoiceSession } from './session/VoiceSession.ts';
import type { OwnSosCall } from './sos/OwnSosCall.ts';
import type { CallQualityMetricsSnapshot } from './sound/CallQualityMetricsRecorder.ts';

/**
 * The app's side of the voice service: one for the talk channel, and another one for each call. It lasts as long as its
 * followers, whom it tells what happens. Beneath it, each thing is an object that ends with what it belongs to:
 *
 * - with the account, a `VoiceSession`: its `Line` to the service, the way onto a channel (`Connection`, `Admission`,
 *   `Joining`), the person's own call for help (`OwnSosCall`, `SosPlace`), and how everybody is heard (`ChannelOutput`);
 * - with the channel, a `ChannelStay`: its set-up (`JoinAnswer`, `VoiceLifecycle`), its repair (`Recovery`,
 *   `Rebuilding`, `ChannelSync`), its people (`Roster`, `ChannelMessages`, `Whispers`, `SosAlerts`, `LocationSharing`),
 *   and the sound in `channel/sound` (`MediaSession`, `Microphone`, `FloorRequests`, `RemoteSpeakers` and others).
 *
 * Those of an account extend `SessionPart`, those of a channel `StayPart`.
 */
export class SocketService extends SessionEvents implements SessionOwner {
  rtcAdmissionRequester: RtcAdmissionRequester | null = null;
  /** Called when the channel can't be joined again. */
  onRejoinRefused: ((refusal: AccountRepositoryException) => unknown) | null = null;
  /** Called each time when it can't for now, and the person calls for help. */
  onSosKeptOut: (() => unknown) | null = null;
  protected session: VoiceSession;
  protected readonly store: SharedPrefsStorageService;
  private readonly surroundings: SessionSurroundings;

  constructor(store: SharedPrefsStorageService, surroundings: SessionSurroundings) {
    super();
    this.store = store;
    this.surroundings = { ...surroundings, owner: this };
    this.session = this.newSession();
  }

  /** For good. */
  dispose(): void {
    this.disconnect();
    this.session.end();
    this.closeEvents();
  }

  /** What the next account does has nothing to do with this one's. */
  protected startAnew(): void {
    this.session.joining.closeSocketForSwitch();
    this.session.end();
    this.session = this.newSession();
  }

  private newSession(): VoiceSession {
    const events = new SessionEvents();
    const session = new VoiceSession(this.store, events, this.surroundings);
    session.start();
    session.add(passOn(events, this));
    return session;
  }

  get socketId(): string | null {
    return this.session.line.socket?.id ?? null;
  }

  isOwnSocket(id: string | null): boolean {
    return this.session.line.isOwnSocket(id);
  }

  get displayName(): string {
    return this.session.line.displayName;
  }

  get participants(): readonly Participant[] {
    return this.session.stay.state.participants;
  }

  get currentFloorState(): PttFloorControlState {
    return this.session.stay.state.currentFloorState;
  }

  get colleaguesSos(): readonly SosModel[] {
    return this.session.stay.alerts.ofColleagues;
  }

  /** Of the colleagues who call for help, those whom nobody can hear now. */
  get callersCutOff(): readonly SosModel[] {
    return this.session.stay.alerts.cutOff;
  }

  /** This person calls for help from another device. */
  get isMyPlaceElsewhere(): boolean {
    return this.session.stay.alerts.isMyPlaceElsewhere;
  }

  get sos(): OwnSosCall {
    return this.session.sos;
  }

  /** This person whispers to somebody, or has asked to. */
  get isWhispering(): boolean {
    return this.session.stay.whispers.isWhispering;
  }

  /** This person takes whispers. */
  get whisperStatus(): boolean {
    return this.session.line.whisperStatus;
  }

  get isMute(): boolean {
    return this.session.line.isMute;
  }

  /** From now on this is a call: it leaves alone what is stored about the talk channel. */
  useCallAdmission(token: string, signalingUrl: string): void {
    this.session.admission.useCallAdmission(token, signalingUrl);
  }

  /** Fetches now what a join would otherwise have to wait for. */
  prepareTheSound(): void {
    void quietly(() => this.session.newDevice());
  }

  connect(): Promise<void> {
    return this.session.connection.connect();
  }

  /** Ends with the acknowledgement; `joinedRoom` tells when the person is on the channel. */
  joinRoom(room: string, name: string): Promise<void> {
    return this.session.joining.joinRoom(room, name);
  }

  leaveChannel(): void {
    this.session.joining.leaveChannel();
  }

  /** Before another channel. Whoever has not chosen it takes their call for help along. */
  closeSocketForSwitch(why: { isTheirWish: boolean }): void {
    this.session.joining.closeSocketForSwitch(why);
  }

  disconnect(): void {
    this.session.joining.disconnect();
  }

  restoreJoinedSessionSnapshot(name: string, room: string): void {
    this.session.joining.restoreJoinedSessionSnapshot(name, room);
  }

  ensureChannelSession(): Promise<void> {
    return this.session.stay.rebuilding.ensureChannelSession();
  }

  /** Asks for the floor. The microphone opens when it is granted. */
  push(room: string, name: string): Promise<void> {
    return this.session.stay.floor.push(room, name);
  }

  /** Closes the microphone at once, and gives the floor back. */
  release(): Promise<void> {
    return this.session.stay.floor.release();
  }

  /** Opens the microphone without asking for a floor, as in a call. On the talk channel, `push` does it. */
  startRecord(): void {
    this.session.stay.microphone.startRecord();
  }

  stopRecord(): void {
    this.session.stay.microphone.stopRecord();
  }

  /** False when it was not sent, null when nobody knows. */
  message(socketId: string, text: string): Promise<boolean | null> {
    return this.session.stay.messages.message(socketId, text);
  }

  /** The same. */
  privateMessage(text: string, receiver: string): Promise<boolean | null> {
    return this.session.stay.messages.privateMessage(text, receiver);
  }

  /** Some services tell only the others of it. */
  handleStatus(room: string, name: string, socketId: string, status: boolean): void {
    const { session, participants } = this;
    session.stay.messages.handleStatus(room, name, socketId, status);
    if (!session.line.isConnected) return;
    this.handStatusEvents.next({ message: { room, name, socketId, status }, participants });
  }

  sendMicStatus(status: boolean): void {
    this.session.stay.messages.sendMicStatus(status);
  }

  sendReaction(reaction: string): void {
    this.session.stay.messages.sendReaction(reaction);
  }

  tellWhetherWhispersAreOpen(): void {
    this.session.stay.whispers.tellWhetherOpen();
  }

  /** This person has blocked somebody, or lets them through again. */
  blocksChanged(): void {
    this.session.stay.whispers.mayBeUnwanted();
  }

  pttWhispering(targetSocketId: string): void {
    this.session.stay.whispers.pttWhispering(targetSocketId);
  }

  endPttWhispering(): void {
    this.session.stay.whispers.endPttWhispering();
  }

  sendLocation(fix: PositionFix): void {
    this.session.stay.location.sendLocation(fix);
  }

  setVoicesVolume(volume: number): Promise<void> {
    return this.session.output.setVoicesVolume(volume);
  }

  readLink(): Promise<LinkReading> {
    return this.session.stay.watches.readLink();
  }

  callQualityMetricsSnapshot(): CallQualityMetricsSnapshot {
    return this.session.metrics.callQualityMetricsSnapshot();
  }
}

import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { Participant } from '../records/Participant.ts';
import { SosModel } from '../records/SosModel.ts';
import { userIdIn } from '../records/userIdIn.ts';
import type { ChannelStay } from '../session/ChannelStay.ts';
import type { SignalingSocket } from '../session/SignalingSocket.ts';
import { StayPart } from '../session/StayPart.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';
import type { SosRequest } from './UnfinishedSos.ts';

const { forAnSos } = PttFloorControlState;
/** Some services tell running alerts again at once; else the callers' apps do, three seconds after somebody came. */
const toldAgainWithin = 5_000;

interface Told {
  readonly requestId: string | null;
  readonly over: SignalingSocket | null;
  /** As the list of members had them. Their line may have broken since. */
  readonly caller: Participant | undefined;
}

/** The calls for help on the channel. Each lasts until its end is told, also when its caller has gone. */
export class SosAlerts extends StayPart {
  /**
   * The request behind each, and the connection over which it was heard of last, by socket id. Whose start was told last
   * is the last one.
   */
  private readonly told = new Map<string, Told>();
  private nextLook: ReturnType<typeof setTimeout> | undefined;

  constructor(stay: ChannelStay) {
    super(stay);
    stay.add(() => clearTimeout(this.nextLook));
  }

  get ofColleagues(): readonly SosModel[] {
    return this.state.activeSos.filter((alert) => !this.line.isOwnSocket(alert.socketId));
  }

  /** While nobody presses to talk, whoever is heard for their own call has the floor. */
  get ownFloor(): PttFloorControlState | null {
    const { sos } = this.session;
    const alert = this.state.activeSos.find((one) => this.line.isOwnSocket(one.socketId));
    return alert && sos.isOnTheAir ? this.floorOf(alert) : null;
  }

  /**
   * This person's calls for help from other devices of theirs, also while such a device has no line. A colleague may
   * have the same name.
   */
  get onMyOtherDevices(): readonly SosModel[] {
    const { displayName } = this.line;
    return this.ofColleagues.filter(
      (alert) =>
        this.isByMyAccount(alert) ?? (this.callerOf(alert) !== undefined && alert.name === displayName),
    );
  }

  /** From a device of theirs that is on the channel no more, and can't end it. Never that of a namesake. */
  get leftByMyOtherDevice(): SosModel | undefined {
    return this.ofColleagues.find((alert) => this.isByMyAccount(alert) === true && !this.isHere(alert));
  }

  /** The service knows one place a person: whoever comes to help them there must not look for them here. */
  get isMyPlaceElsewhere(): boolean {
    return !this.session.sos.isOn && this.isFromMyOtherDevice;
  }

  /** While that device has no line, some services take the one that comes for it. */
  private get isFromMyOtherDevice(): boolean {
    const here = this.state.activeSos.find((one) => this.line.isOwnSocket(one.socketId));
    const requestId = here ? this.requestIdOf(here.socketId) : null;
    const isAnothers = requestId !== null && requestId !== this.session.sos.requestId;
    return isAnothers || this.onMyOtherDevices.length > 0;
  }

  /** Some services know one call a person, and by now that is another device's, which may have lost its line. */
  isTakenOver({ requestId }: SosRequest): boolean {
    const isAnother = (alert: SosModel) => {
      const id = this.requestIdOf(alert.socketId);
      return this.isHere(alert) || (id !== null && id !== requestId);
    };
    const others = new Set(this.onMyOtherDevices.filter(isAnother).map(({ socketId }) => socketId));
    const isMine = (socketId: string) => others.has(socketId) || this.line.isOwnSocket(socketId);
    return others.has([...this.told.keys()].findLast(isMine) ?? '');
  }

  /** The service has this person's call from here. */
  noteOwn(requestId: string): void {
    this.note(this.line.socketId, requestId);
  }

  requestIdOf(socketId: string): string | null {
    return this.told.get(socketId)?.requestId ?? null;
  }

  /** As the others see it; null once it is over. */
  listOwn(alert: SosModel | null): void {
    const { state, stay, ofColleagues: others } = this;
    const wasListed = others.length < state.activeSos.length;
    state.activeSos = alert ? [...others, alert] : others;
    this.settleTheFloor();
    if (alert) stay.events.sosStarted.next(state.activeSos);
    else if (wasListed) stay.events.sosEnded.next(others);
  }

  started(payload: unknown): void {
    const { line, state, stay, session } = this;
    const alert = SosModel.fromJson(payload);
    if (!alert) return;
    const { name, socketId } = alert;
    const { requestId } = SosPriorityCallState.fromRemoteEvent(payload, 'granted');
    this.takeNewPlace(alert, requestId);
    // For somebody who came: nobody else is silenced by it.
    const isNoNews = this.told.get(socketId)?.requestId === requestId && this.isCertain(alert);
    this.note(socketId, requestId);
    if (isNoNews) return;
    const isNew = !state.activeSos.some((one) => one.socketId === socketId);
    // Where a service was started anew, no end ever comes for the caller's earlier connection.
    const isEarlier = (one: SosModel) =>
      requestId !== null && one.name === name && this.requestIdOf(one.socketId) === requestId;
    if (isNew) state.activeSos = [...state.activeSos.filter((one) => !isEarlier(one)), alert];
    if (socketId.trim() && !line.isOwnSocket(socketId)) {
      // It ends a talk. Whoever is in distress too goes on being heard.
      if (!session.sos.isOn) stay.microphone.stopRecord();
      stay.floor.emitFloorState(this.ownFloor ?? this.floorOf(alert));
    }
    if (isNew) stay.events.sosStarted.next(state.activeSos);
  }

  ended(payload: unknown): void {
    const { state, stay, session } = this;
    const alert = SosModel.fromJson(payload);
    if (!alert) return;
    const call = SosPriorityCallState.fromRemoteEvent(payload, 'ended');
    session.sos.wasEnded(call);
    // Since a break, their caller may have another connection than the one that is known here.
    const isMeant = (one: SosModel) => {
      const isTheSame = call.requestId !== null && this.requestIdOf(one.socketId) === call.requestId;
      return one.socketId === alert.socketId || (isTheSame && !this.isHere(one));
    };
    state.activeSos = state.activeSos.filter((one) => !isMeant(one));
    this.told.delete(alert.socketId);
    this.settleTheFloor();
    stay.events.sosEnded.next(state.activeSos);
  }

  /** Somebody in distress is heard from now on, or no longer. What others may say meanwhile is up to the service. */
  settleTheFloor(): void {
    const { ownFloor } = this;
    const floor = this.state.currentFloorState;
    if (floor.reasonCode !== forAnSos && !(ownFloor && PttFloorControlState.isFree(floor))) return;
    const another = this.ofColleagues.findLast((one) => this.isHere(one));
    const theirs = another ? this.floorOf(another) : PttFloorControlState.idle;
    this.stay.floor.emitFloorState(ownFloor ?? theirs);
  }

  /** Back on the channel. An end that was told during the break is never told again. */
  lookAgainSoon(): void {
    clearTimeout(this.nextLook);
    this.nextLook = setTimeout(() => this.dropTheLost(), toldAgainWithin);
  }

  /** A caller who is on the channel may still need help. No end was heard, so no alert goes without a word. */
  private dropTheLost(): void {
    const { isConnected } = this.line;
    const { stay, session } = this;
    // The next join looks again.
    if (!isConnected || this.state.currentFloorState.status === 'reconnecting') return;
    for (const alert of this.ofColleagues) {
      if (this.isThereAgain(alert) || this.isCertain(alert)) continue;
      this.ended(SosModel.toJson(alert));
      stay.events.callerLost.next(alert);
    }
    // Whoever came back earlier has not seen this person come, and may have missed an end, too.
    session.sos.tellOfItsEnd();
  }

  /**
   * Whoever calls says where they are now, and says so again once they are found. But after a break here, the service
   * repeats where they were at first.
   */
  private takeNewPlace(alert: SosModel, requestId: string | null): void {
    const { latitude, longitude } = alert;
    if (latitude === null || longitude === null || this.line.isOwnSocket(alert.socketId)) return;
    const isTheirs = ({ socketId }: { socketId: string }) => socketId === alert.socketId;
    const known = this.requestIdOf(alert.socketId);
    const isAnother = known !== null && requestId !== null && known !== requestId;
    const isRepeated = !isAnother && this.ofColleagues.some(isTheirs) && !this.isCertain(alert);
    if (isRepeated && this.state.locations.some(isTheirs)) return;
    this.stay.location.locationArrived(SosModel.toJson(alert));
  }

  private note(socketId: string, requestId: string | null): void {
    const caller = this.callerOf({ socketId });
    this.told.delete(socketId);
    this.told.set(socketId, { requestId, over: this.line.socket, caller });
  }

  /** Heard of over this connection, which would have brought its end too. */
  private isCertain({ socketId }: SosModel): boolean {
    const told = this.told.get(socketId);
    return told !== undefined && told.over === this.line.socket;
  }

  private callerOf({ socketId }: Pick<SosModel, 'socketId'>): Participant | undefined {
    return this.memberWith(socketId) ?? this.told.get(socketId)?.caller;
  }

  /** Null where the channel doesn't say whose it is. */
  private isByMyAccount(alert: SosModel): boolean | null {
    const userId = this.callerOf(alert)?.userId ?? null;
    const myId = userIdIn(CustomerAccountScope.activeAccountId(this.session.store));
    return userId === null || myId === null ? null : userId === myId;
  }

  private isHere({ socketId }: SosModel): boolean {
    return this.memberWith(socketId) !== undefined;
  }

  /** By whatever connection. Two people may have one name. */
  private isThereAgain(alert: SosModel): boolean {
    const caller = this.told.get(alert.socketId)?.caller;
    return this.state.participants.some(({ socketId, userId, name }) => {
      if (socketId === alert.socketId) return true;
      const areKnown = typeof caller?.userId === 'number' && userId !== null;
      return areKnown ? userId === caller?.userId : name === alert.name;
    });
  }

  private memberWith(socketId: string): Participant | undefined {
    return this.state.participants.find((one) => one.socketId === socketId);
  }

  private floorOf(alert: SosModel): PttFloorControlState {
    const { room, name, socketId } = alert;
    const local = this.line.isOwnSocket(socketId);
    return {
      ...PttFloorControlState.idle,
      status: local ? 'granted' : 'busy',
      local,
      room,
      name,
      requestId: this.requestIdOf(socketId),
      reasonCode: forAnSos,
      holderSocketId: socketId,
    };
  }
}

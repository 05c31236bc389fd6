import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { isTheSamePerson, type Person } from '../records/isTheSamePerson.ts';
import type { Participant } from '../records/Participant.ts';
import type { SosAlert } from '../records/SosAlert.ts';
import { SosModel } from '../records/SosModel.ts';
import { userIdIn } from '../records/userIdIn.ts';
import type { ChannelStay } from '../session/ChannelStay.ts';
import { StayPart } from '../session/StayPart.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';

const { forAnSos } = PttFloorControlState;
/** Some services tell running alerts again at once; else the callers' apps do, three seconds after somebody came. */
const toldAgainWithin = 5_000;

/** The calls for help on the channel. Each lasts until its end is told, also when its caller has gone. */
export class SosAlerts extends StayPart {
  /**
   * This person's call that was told last, from whichever device: some services know one call a person, and take any end
   * for that one's. One from here goes off the list before the service hears of its end.
   */
  private lastOfMine: SosAlert | null = null;
  private nextLook: ReturnType<typeof setTimeout> | undefined;

  constructor(stay: ChannelStay) {
    super(stay);
    stay.add(() => clearTimeout(this.nextLook));
  }

  get ofColleagues(): readonly SosAlert[] {
    return this.state.activeSos.filter((alert) => !this.isFromHere(alert));
  }

  /** Their line has broken, and no other device of theirs calls: nobody hears them. Not every service says who is here. */
  get cutOff(): readonly SosAlert[] {
    if (!this.stay.roster.isWhole) return [];
    const heard = this.ofColleagues.filter((one) => !one.socketId || this.isHere(one));
    return this.ofColleagues.filter((alert) => !heard.some((one) => isTheSamePerson(one, alert)));
  }

  /** The one that the channel shows as this device's. Some services take the person's next device for one without a line. */
  private get fromHere(): SosAlert | undefined {
    return this.state.activeSos.find((alert) => this.isFromHere(alert));
  }

  /** While nobody presses to talk, whoever is heard for their own call has the floor. */
  get ownFloor(): PttFloorControlState | null {
    const { fromHere } = this;
    return fromHere && this.session.sos.isOnTheAir ? this.floorOf(fromHere) : null;
  }

  get leftByMyOtherDevice(): SosAlert | undefined {
    return this.ofColleagues.find((alert) => this.isLeftToMe(alert));
  }

  /** Notes the id under which a call without one is being ended: it would pass for another call. */
  isEndedAs(requestId: string, alert: SosAlert): void {
    if (this.lastOfMine === alert) this.lastOfMine = { ...alert, requestId };
  }

  /** The service knows one place a person: whoever comes to help them there must not look for them here. */
  get isMyPlaceElsewhere(): boolean {
    const { isOn, requestId } = this.session.sos;
    const shown = this.fromHere?.requestId ?? requestId;
    return !isOn && (shown !== requestId || this.onMyOtherDevices.length > 0);
  }

  /**
   * Some services know one call a person, and take any end for that one's: this is the call that they would end. Where none
   * was told, another device of this person's that is here may tell of its own at any moment.
   */
  get runningOfMine(): SosAlert | null {
    return this.lastOfMine ?? this.onMyOtherDevices.findLast((one) => this.isHere(one)) ?? null;
  }

  /** Puts this device's call on the list, as the others see it, or takes it off with null. */
  listOwn(requestId: string | null): void {
    const { line, state, stay, fromHere, ofColleagues: others } = this;
    if (requestId) {
      const { roomName: room, displayName: name, socketId } = line;
      const { userId } = this.me;
      const place = { latitude: null, longitude: null };
      const own = { room, name, socketId, ...place, requestId, userId, toldOver: this.way };
      // The answer may come late. Once the service has told the channel, the order in which it did so counts.
      if (fromHere?.requestId !== requestId || !this.isCertain(fromHere)) this.lastOfMine = own;
      state.activeSos = [...others, own];
    } else state.activeSos = others;
    this.settleTheFloor();
    if (requestId) stay.events.sosStarted.next(state.activeSos);
    else if (fromHere) stay.events.sosEnded.next(others);
  }

  started(payload: unknown): void {
    const { state, stay, session } = this;
    const told = SosModel.fromJson(payload);
    if (!told) return;
    const { requestId } = SosPriorityCallState.fromRemoteEvent(payload, 'granted');
    const known = state.activeSos.find(({ socketId }) => socketId === told.socketId);
    const alert: SosAlert = {
      ...(known ?? told),
      requestId: requestId ?? known?.requestId ?? null,
      userId: this.whoHas(told).userId ?? known?.userId ?? null,
      toldOver: this.way,
    };
    if (this.isMine(alert)) {
      this.lastOfMine = alert;
      if (session.sos.endsAgain(alert)) return;
    }
    // One that is told again, for somebody who came, silences nobody.
    const isKnown = known?.requestId === alert.requestId;
    const isNoNews = isKnown && this.isCertain(known);
    this.takeNewPlace(told, { isRepeated: isKnown && !isNoNews });
    state.activeSos = known
      ? state.activeSos.map((one) => (one === known ? alert : one))
      : // Where a service was started anew, no end ever comes for the caller's earlier connection.
        [...state.activeSos.filter((one) => !isTheSameCall(one, alert)), alert];
    if (isNoNews) return;
    if (told.socketId.trim() && !this.isFromHere(alert)) {
      // It ends a talk. Whoever is in distress too goes on being heard.
      if (!session.sos.isOn) stay.microphone.stopRecord();
      stay.floor.emitFloorState(this.ownFloor ?? this.floorDuring(alert));
      stay.speakers.consumeVoicesOf(alert.socketId);
    }
    if (!known) stay.events.sosStarted.next(state.activeSos);
  }

  ended(payload: unknown): void {
    const told = SosModel.fromJson(payload);
    if (!told) return;
    const { sos } = this.session;
    const call = SosPriorityCallState.fromRemoteEvent(payload, 'ended');
    const meant = { ...this.whoHas(told), requestId: call.requestId };
    // A late end is not that of the caller's next call.
    const isAnother = ({ requestId }: SosAlert) =>
      !!requestId && !!call.requestId && requestId !== call.requestId;
    // Since a break, their caller may have another connection than the one that is known here.
    const mayHaveMoved = (one: SosAlert) => !this.isHere(one) || !this.isCertain(one);
    const isMeant = (one: SosAlert) =>
      one.socketId === told.socketId ? !isAnother(one) : isTheSameCall(one, meant) && mayHaveMoved(one);
    if (!this.isFromHere(told) && isTheSamePerson(meant, this.me)) sos.anotherHasEnded(call);
    sos.wasEnded(call);
    // A service that knows one call a person has none of theirs now, until another device says that it goes on.
    if (this.lastOfMine && isMeant(this.lastOfMine)) {
      this.lastOfMine = null;
      sos.ends.wait();
    }
    this.takeOff(isMeant);
  }

  private takeOff(isMeant: (alert: SosAlert) => boolean): void {
    const { state, stay } = this;
    const before = state.activeSos;
    state.activeSos = before.filter((one) => !isMeant(one));
    this.settleTheFloor();
    if (state.activeSos.length < before.length) stay.events.sosEnded.next(state.activeSos);
  }

  /** Somebody in distress is heard from now on, or no longer. What others may say meanwhile is up to the service. */
  settleTheFloor(): void {
    const { ownFloor } = this;
    const floor = this.state.currentFloorState;
    if (floor.reasonCode !== forAnSos && !(ownFloor && PttFloorControlState.isFree(floor))) return;
    const callers = this.ofColleagues.filter((one) => this.isHere(one));
    const latest = callers.at(-1);
    const before = floor.beneath ?? PttFloorControlState.idle;
    const afterwards = latest ? { ...this.floorOf(latest), beneath: before } : before;
    const isTheirs = callers.some(({ socketId }) => socketId === floor.holderSocketId);
    const next = ownFloor ?? (isTheirs ? floor : afterwards);
    this.stay.floor.emitFloorState(next);
    // The alert may have ended their talk, and some services tell nobody.
    if (next === floor.beneath && PttFloorControlState.isTaken(next)) void this.stay.sync.syncChannelState();
  }

  /** Back on the channel. An end that was told during the break may never be told again. */
  lookAgainSoon(): void {
    // Any of them may have been told again meanwhile.
    this.lastOfMine ??= this.state.activeSos.findLast((one) => this.isMine(one)) ?? null;
    clearTimeout(this.nextLook);
    this.nextLook = setTimeout(() => this.dropTheLost(), toldAgainWithin);
  }

  /** If it is another device of this person's, its call is told again before any end is. */
  somebodyCame(member: Person): void {
    if (isTheSamePerson(member, this.me)) this.session.sos.ends.wait();
  }

  /** Takes off the calls whose callers haven't come back after a break. No end was heard, so the person is told. */
  private dropTheLost(): void {
    const { isConnected } = this.line;
    const { participants, currentFloorState } = this.state;
    // The next join looks again.
    if (!isConnected || currentFloorState.status === 'reconnecting') return;
    for (const alert of this.ofColleagues) {
      // By whatever connection.
      const isThere = this.isHere(alert) || participants.some((one) => isTheSamePerson(one, alert));
      if (isThere || this.isCertain(alert)) continue;
      // An end that is owed here waits for this one's, so it stays where they can end it.
      if (this.session.sos.ends.areOwedHere && this.isLeftToMe(alert)) continue;
      this.takeOff((one) => one === alert);
      this.stay.events.callerLost.next(alert);
    }
  }

  /**
   * Whoever calls says where they are now, and says so again once they are found. But after a break here, the service
   * repeats where they were at first.
   */
  private takeNewPlace(told: SosModel, { isRepeated }: { isRepeated: boolean }): void {
    const { socketId, latitude, longitude } = told;
    if (latitude === null || longitude === null || this.line.isOwnSocket(socketId)) return;
    if (isRepeated && this.state.locations.some((one) => one.socketId === socketId)) return;
    this.stay.location.locationArrived(SosModel.toJson(told));
  }

  private get me(): Person {
    const userId = userIdIn(CustomerAccountScope.activeAccountId(this.session.store));
    return { userId, name: this.line.displayName };
  }

  /** The service says over whose connection a word came, and the list of members who that is. Names are typed. */
  private whoHas({ socketId, name }: SosModel): Person {
    return this.line.isOwnSocket(socketId)
      ? this.me
      : { userId: this.memberWith(socketId)?.userId ?? null, name };
  }

  /** From any device of theirs. */
  private isMine(alert: SosAlert): boolean {
    return this.isFromHere(alert) || isTheSamePerson(alert, this.me);
  }

  /** From a device of theirs that is on the channel no more: only here can they end it. Never that of a namesake. */
  private isLeftToMe(alert: SosAlert): boolean {
    const { userId } = this.me;
    return userId !== null && alert.userId === userId && !this.isHere(alert);
  }

  /** Any of theirs may tell the service of an end. Not every service says who is here. */
  get mayHaveMyOtherDevicesHere(): boolean {
    const { state, stay } = this;
    const isOneOfMine = (one: Participant) => !this.isFromHere(one) && isTheSamePerson(one, this.me);
    return !stay.roster.isWhole || state.participants.some(isOneOfMine);
  }

  private get onMyOtherDevices(): readonly SosAlert[] {
    return this.ofColleagues.filter((alert) => this.isMine(alert));
  }

  private isFromHere({ socketId }: SosModel | Participant): boolean {
    return this.line.isOwnSocket(socketId);
  }

  /** Heard of over this connection, which would have brought its end too. */
  private isCertain(alert: SosAlert | undefined): boolean {
    return alert !== undefined && alert.toldOver === this.way;
  }

  private get way(): string | null {
    return this.line.socket?.id ?? null;
  }

  private isHere({ socketId }: SosModel): boolean {
    return this.memberWith(socketId) !== undefined;
  }

  private memberWith(socketId: string): Participant | undefined {
    return this.state.participants.find((one) => one.socketId === socketId);
  }

  /** Of several callers, the service lets one be heard, and not always the latest. Some don't say whom. */
  private floorDuring(alert: SosAlert): PttFloorControlState {
    const { currentFloorState: now } = this.state;
    const told = now.beneath ?? now;
    const theirs = this.floorOf(alert);
    if (told.local || !PttFloorControlState.isTaken(told))
      return { ...theirs, beneath: PttFloorControlState.idle };
    const { holderSocketId, holderPriority } = told;
    if (holderSocketId === alert.socketId) return { ...theirs, holderPriority };
    return PttFloorControlState.isForAnSos(told) ? told : { ...theirs, beneath: told };
  }

  private floorOf(alert: SosAlert): PttFloorControlState {
    const { room, name, socketId, requestId } = alert;
    const local = this.isFromHere(alert);
    return {
      ...PttFloorControlState.idle,
      status: local ? 'granted' : 'busy',
      local,
      room,
      name,
      requestId,
      reasonCode: forAnSos,
      holderSocketId: socketId,
    };
  }
}

type Call = Person & Pick<SosAlert, 'requestId'>;

const isTheSameCall = (one: Call, other: Call): boolean =>
  one.requestId !== null && one.requestId === other.requestId && isTheSamePerson(one, other);

import { delay } from 'rxjs';
import { timeUntil } from '../../host/timeUntil.ts';
import { pause } from '../../network/pause.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SosAlert } from '../records/SosAlert.ts';
import { noAnswer } from '../session/Requests.ts';
import { SessionPart } from '../session/SessionPart.ts';
import { OwnSos } from './OwnSos.ts';
import { nextOwnSos, type OwnSosEvent } from './ownSosSteps.ts';
import { SosCountdownState } from './SosCountdownState.ts';
import { SosCountdownStore } from './SosCountdownStore.ts';
import { SosEnds } from './SosEnds.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';
import { SosReports } from './SosReports.ts';
import { type SosRefusal, sosRefusal } from './sosRefusal.ts';
import { type SosTrouble, sosTroubleIn } from './sosTroubleIn.ts';
import { tellOfSos } from './tellOfSos.ts';
import { type SosRequest, UnfinishedSos } from './UnfinishedSos.ts';

const seconds = 1000;
/** A break is mostly over sooner. After that, callers hear that the others may not know yet. */
const takesLong = 15 * seconds;
/** An answer that comes later still counts. */
const answersWithin = 5 * seconds;
/** By then the channel has heard of a call for help that has ended the talk. */
const whyATalkHasEndedIsToldWithin = 0.5 * seconds;
const silencedFor = 2 * seconds;
/** Where another call takes the place of this one, the service tells that together with its end. */
const anotherIsToldWithin = 0.2 * seconds;
/** Whoever ends it twice within that time means it. */
const isEndedAgainWithin = 60 * seconds;
/** Another device of the caller that has just come hears of this call before it tells the end of its own. */
const remindsAgainAfter = 1.5 * seconds;
/** In a row. Each breaks the line, and where they change nothing, the service means it. */
const mostAdmissions = 3;
/** Whoever finds the app closed or asleep for longer has got help, or needs to be asked. */
const goesOutWhenLateBy = 10 * 60 * seconds;

/** The request to the service, repeated until that says yes or no. */
interface Asking {
  readonly request: SosRequest;
  readonly timer: ReturnType<typeof setInterval>;
  /** Only the first request interrupts whoever speaks: a repeated one would cut off somebody who answers the caller. */
  hasYetToCutIn: boolean;
  /** The connection of whoever has talked since before the first request. They answer nobody, so they are interrupted. */
  talksOn: string | null;
  /** Somebody came meanwhile, whom the service may not have told. */
  hasNewcomers: boolean;
}

/**
 * This person's own call for help, from its countdown to its end: `ownSosSteps` says what becomes of it, and here is
 * done what that asks for. `SosAlerts` knows of everybody's.
 */
export class OwnSosCall extends SessionPart {
  private readonly reports = new SosReports(this.session);
  readonly ends = new SosEnds(this.session);
  /** Whose call it is. Nothing is stored before that is known. */
  private scopeId: string | null = null;
  /** How the channel knows it, from the moment when it was asked for: the others may have it. It belongs to that channel. */
  private request: SosRequest | null = null;
  private asking: Asking | null = null;
  /** The disk had no room for it. Each new try may fail again. */
  private isNotStored = false;
  /** The next thing that happens to it by itself. */
  private timer: ReturnType<typeof setTimeout> | undefined;
  private standsSoSince = 0;
  /** When somebody else ended it, who may have meant another one. */
  private doubtedAt = -Infinity;
  /** How many answers in a row have asked for a new admission. */
  private admissions = 0;

  /** Follows what closes the microphone of a running call. It ends with the session's events. */
  start(): void {
    const { floorControl, releasePtt } = this.session.events;
    floorControl.subscribe((floor) => {
      if (this.asking && this.asking.talksOn !== speakerOn(floor)) this.asking.talksOn = null;
      if (floor.status === 'reconnecting') this.interrupted('inDoubt');
      else if (!this.stay.microphone.wantsToBeHeard) this.hear('silenced');
      // A service that goes on to silence this person is not asked without a pause.
      if (PttFloorControlState.isFree(floor)) this.askAgain(floor.local ? silencedFor : 0);
    });
    // Where only the holder of the floor is heard, whoever has just spoken had taken it from the caller.
    releasePtt.pipe(delay(whyATalkHasEndedIsToldWithin)).subscribe(() => void this.remindTheChannel());
  }

  /** It is asked for or out: no floor of anybody else's closes its microphone. */
  get isOn(): boolean {
    return OwnSos.isOn(this.sos);
  }

  /** The microphone is open for it, without a press. */
  get isOnTheAir(): boolean {
    return OwnSos.isOut(this.sos) && this.stay.microphone.wantsToBeHeard;
  }

  /** The microphone is open for it, or about to be. Whoever waits for that in vain can still press to talk. */
  get takesTheMicrophone(): boolean {
    return (this.asking !== null && this.sos.kind !== 'waiting') || this.isOnTheAir;
  }

  /** The channel has it. After a break, and after its end, the service has a minute to hear of it. */
  get isCarried(): boolean {
    const { sos, ends } = this;
    if (sos.kind === 'live' || sos.kind === 'notHeard') return true;
    const hasYetToHear = sos.kind === 'unconfirmed' || ends.areOwed;
    return hasYetToHear && performance.now() - this.standsSoSince < 60 * seconds;
  }

  /** The channel whose people may have its alert. */
  get room(): string | undefined {
    return this.request?.room;
  }

  /** By which the channel knows it. */
  get requestId(): string | undefined {
    return this.request?.requestId;
  }

  /** The others may have its alert, and go on having it: they can't be told of its end from here. */
  get leavesItsAlert(): boolean {
    const { request, ends } = this;
    return request !== null && !ends.over.has(request.requestId) && !ends.canTell(request);
  }

  /** A page that is loaded anew would know nothing of it. */
  get endsWithThePage(): boolean {
    return this.isOn && this.isNotStored;
  }

  private get sos(): OwnSos {
    return this.session.events.ownSos.value;
  }

  private hear(event: OwnSosEvent, why = ''): void {
    const kind = nextOwnSos(this.sos.kind, event, this.request !== null);
    if (kind !== this.sos.kind) this.become(kind === 'notSent' ? { kind, why } : { kind });
  }

  private become(sos: OwnSos): void {
    const { session } = this;
    const isOver = this.isOn && !OwnSos.isOn(sos);
    clearTimeout(this.timer);
    this.standsSoSince = performance.now();
    if (isOver) {
      this.isNotStored = false;
      this.stopAsking();
      this.stay.microphone.stopRecord();
    }
    // Whoever calls in vain is to hear that they do.
    const isInVain = sos.kind === 'waiting' || sos.kind === 'unconfirmed';
    session.holds.holdForMySos(OwnSos.isOn(sos) && !isInVain);
    const hasEnded = OwnSos.isUnderWay(this.sos) && !OwnSos.isUnderWay(sos);
    const begins = !OwnSos.isUnderWay(this.sos) && OwnSos.isUnderWay(sos);
    session.events.ownSos.next(hasEnded ? { ...sos, endedAt: Date.now() } : sos);
    this.remember();
    if (sos.kind === 'counting') this.watchTheCountdown();
    if (sos.kind === 'sending') this.after(takesLong, () => this.hear('takesLong'));
    if (isOver) this.stay.alerts.listOwn(null);
    // The channel may be in reach by now, and the next attempt half a minute away.
    if (begins && !this.state.currentRoom) void this.stay.rebuilding.ensureChannelSession();
  }

  private after(wait: number, act: () => void): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(act, wait);
  }

  /** Begins the time in which it can still be taken back. One that is running keeps its deadline. */
  countDown(length: number): void {
    if (this.isOn) return;
    void SosCountdownStore.ensureActive(this.session.store, this.scopeId, length);
    this.hear('press');
  }

  /** A phone's timers stand still while it sleeps, so the clock is asked each second. */
  private watchTheCountdown(): void {
    const { store } = this.session;
    const countdown = SosCountdownStore.readActive(store, this.scopeId);
    const left = () => (countdown ? SosCountdownState.remaining(countdown) : 0);
    const isMissed = () => countdown && timeUntil(countdown.deadline) <= -goesOutWhenLateBy;
    const go = () => {
      if (left() > 0 || isMissed()) return this.watchTheCountdown();
      if (store.hasKey('own_sos_raised_at')) VoiceTrace.event('sos.headset_ran_out');
      void this.sosStart();
    };
    if (isMissed()) this.hear('noChannelComes', t('sos.tooLate'));
    else this.after(Math.min(left(), seconds), go);
  }

  /** At once, or as soon as they are on a channel. */
  async sosStart(): Promise<void> {
    if (this.isOn) return;
    this.hear('goOut');
    await this.ask();
  }

  /** On the channel, perhaps after a break: nobody hears this person, and the others may not know of their need. */
  async arrived(): Promise<void> {
    this.hear('inDoubt');
    this.ends.wait();
    this.ends.tellAgain();
    if (this.isOn) await this.ask();
  }

  noChannelComes(): void {
    if (OwnSos.isOut(this.sos)) this.hear('noChannelComes');
    else if (OwnSos.isUnderWay(this.sos)) {
      const notice = t('sos.noChannel');
      this.failed('noChannelComes', {
        why: t('sos.nobodyThere'),
        notice,
        reasonCode: 'sos_requires_joined_channel',
      });
    }
  }

  /** Whoever is not on the channel asks when they arrive there. */
  private async ask({ after = 0 } = {}): Promise<void> {
    const { line, state, session } = this;
    const { roomName } = line;
    if (!this.isOn || !line.isConnected || !state.currentRoom || !roomName) return;
    // After the first request in this channel, only the service decides.
    if (this.room !== roomName) {
      const refusal = sosRefusal(session.store);
      if (refusal) return this.failed('refused', refusal);
    }
    const earlier = this.request;
    const request = this.requestIn(roomName);
    const isAskedAgain = request === earlier;
    this.stopAsking();
    const talksOn = speakerOn(state.currentFloorState);
    this.interruptTheTalk();
    const timer = setInterval(() => {
      // The service has told the whole channel of it, so only its answer was lost.
      const isTold = !OwnSos.isOut(this.sos) && this.leftBehind?.requestId === request.requestId;
      if (isTold) return this.answered(true, request, true);
      if (this.mayAskAgain) void this.askFor(asking, true);
    }, answersWithin);
    const asking: Asking = { request, timer, hasYetToCutIn: true, talksOn, hasNewcomers: false };
    this.asking = asking;
    if (after > 0) await pause(after);
    if (this.asking === asking) await this.askFor(asking, isAskedAgain);
  }

  /** A call belongs to one channel: in another one, or after its end, it begins anew under another id. */
  private requestIn(room: string): SosRequest {
    const earlier = this.request;
    if (earlier?.room === room && !this.ends.over.has(earlier.requestId)) return earlier;
    if (earlier) void this.letGoOf(earlier);
    const request = { room, requestId: newRequestId(), wasOut: false };
    this.request = request;
    this.doubtedAt = -Infinity;
    this.remember();
    return request;
  }

  /** A call for help comes before whatever is being said. */
  private interruptTheTalk(): void {
    const { line, state, stay } = this;
    const { status, requestId } = state.currentFloorState;
    stay.whispers.endPttWhispering();
    if (status !== 'requesting' && status !== 'granted') return;
    stay.microphone.stopRecord();
    const asked = { room: line.roomName, name: line.displayName, requestId };
    const released = PttFloorControlState.fromReleaseAck(null, asked);
    stay.floor.emitFloorState({ ...released, reasonCode: 'sos_priority_interrupted_ptt' });
  }

  /**
   * Under the same id it stays one call for help, however often it is asked for. `isAskedAgain`: an earlier try may have
   * been granted, and the answer got lost.
   */
  private async askFor(asking: Asking, isAskedAgain: boolean): Promise<void> {
    const { request, hasYetToCutIn, talksOn } = asking;
    // The answer may be late or get lost, and whoever was heard before need not wait for it.
    if (OwnSos.isOut(this.sos)) this.stay.microphone.startRecord();
    // However late it comes: a service that is slow for this attempt is slow for the next ones too.
    const take = (answer: unknown) => {
      if (this.asking !== asking) return;
      if (sosTroubleIn(answer) === 'unanswered') asking.hasYetToCutIn = true;
      else this.answered(answer, request, isAskedAgain);
    };
    asking.hasYetToCutIn = false;
    await tellOfSos(this.session, 'start', request, { take, interrupts: hasYetToCutIn || talksOn !== null });
  }

  private stopAsking(): void {
    clearInterval(this.asking?.timer);
    this.asking = null;
  }

  /** The line broke, or they have left. An answer that still comes counts for nothing. */
  interrupted(by: 'inDoubt' | 'leftChannel'): void {
    this.stopAsking();
    this.hear(by);
  }

  private answered(answer: unknown, request: SosRequest, isAskedAgain: boolean): void {
    const hasNewcomers = this.asking?.hasNewcomers;
    this.stopAsking();
    const { rebuilding } = this.stay;
    const trouble = sosTroubleIn(answer);
    const call = SosPriorityCallState.fromStartAck(answer, { isAskedAgain });
    // They ask again over the new connection.
    if (this.getsAnAdmission(trouble)) return;
    if (trouble === 'notOnTheChannel') rebuilding.transportWasRefused();
    else if (!trouble && call.status === 'granted') {
      this.granted(request, call);
      if (hasNewcomers) void this.remindTheChannel();
    } else {
      const reasonCode = call.reasonCode ?? 'sos_priority_denied';
      this.failed('refused', { why: t('sos.notGranted'), reasonCode }, { leavesNothing: !isAskedAgain });
    }
  }

  /** Connects anew with another admission, or gives false where that would not change the answer. */
  getsAnAdmission(trouble: SosTrouble | null): boolean {
    const mayHelp = trouble === 'needsAnAdmission' && this.admissions < mostAdmissions;
    if (mayHelp) void this.stay.rebuilding.rebuildAfterAdmissionMismatch();
    if (mayHelp) this.admissions += 1;
    else if (trouble !== 'unanswered') this.admissions = 0;
    return mayHelp;
  }

  private granted(request: SosRequest, call: SosPriorityCallState): void {
    const { microphone, alerts } = this.stay;
    this.request = { ...request, wasOut: true };
    // A press to talk ends with it, and would close the microphone.
    this.hear('granted');
    microphone.startRecord();
    // They may not talk any more, or voice is forbidden.
    if (!microphone.wantsToBeHeard) this.hear('silenced');
    alerts.listOwn(request.requestId);
    if (!request.wasOut) this.reports.granted(request, call);
  }

  /** They must know at once, however lately they were told the same. */
  private failed(
    event: 'refused' | 'noChannelComes',
    { why, reasonCode, notice = why, mayTalk }: SosRefusal,
    /** It is certain that nobody has its alert, so there is nothing to take back. */
    { leavesNothing = false } = {},
  ): void {
    const { request, line, stay, session } = this;
    const wasAsked = request?.room === line.roomName;
    if (leavesNothing) this.request = null;
    this.hear(event, why);
    session.notices.emitGuardrailNotice(reasonCode, notice, { always: true });
    if (!mayTalk) {
      const [room, name] = [line.roomName || null, line.displayName || null];
      const asked = { room, name, requestId: request?.requestId ?? null };
      stay.floor.emitRefusal(reasonCode, asked);
    }
    this.reports.refused(reasonCode, { wasAsked });
  }

  /** Some services don't tell newcomers of what runs already. */
  tellNewcomers(): void {
    if (this.asking) this.asking.hasNewcomers = true;
    void this.remindTheChannel();
    this.ends.tellAgain();
  }

  /** Without interrupting anybody. Not from a caller who has given way to another: that one might give way to it, too. */
  private async remindTheChannel(): Promise<void> {
    const { request, session } = this;
    if (this.sos.kind !== 'live' || !request) return;
    const answer = await tellOfSos(session, 'start', request, { interrupts: false });
    const wasRefused = answer !== noAnswer && sosTroubleIn(answer) === 'unanswered';
    if (wasRefused && this.sos.kind === 'live')
      this.after(remindsAgainAfter, () => void this.remindTheChannel());
  }

  /** Somebody was in the way of a running call, or the service has silenced it. */
  private askAgain(wait: number): void {
    const isUnheard = () => OwnSos.isOut(this.sos) && !this.asking && this.mayAskAgain;
    if (!isUnheard()) return;
    this.after(wait, () => {
      if (!isUnheard()) return;
      this.hear('inDoubt');
      void this.ask();
    });
  }

  private get mayAskAgain(): boolean {
    const { sos, state, stay } = this;
    // Not while they press to talk: then they say it themselves.
    if (!OwnSos.isOut(sos)) return !stay.microphone.wantsToBeHeard;
    // Two callers who took the floor from each other would both be heard in pieces.
    const { currentFloorState: floor } = state;
    return this.isOnTheAir ? sos.kind === 'unconfirmed' : floor.local || PttFloorControlState.isFree(floor);
  }

  /** Whatever is allowed by now, and whether the service can be told or not: the microphone closes. */
  async sosEnd(): Promise<void> {
    const { sos } = this;
    const request = this.request ?? this.leftBehind;
    this.hear('end');
    if (!request || sos.kind === 'counting') return;
    // The others keep the alert until the connection is back.
    if (OwnSos.isOn(sos) && !this.ends.canTell(request)) {
      const words = t('sos.endedWithoutConnection');
      AppNotifications.instance.warning(words, { whenLocked: true, waitsForThem: false });
    }
    await this.letGoOf(request);
  }

  /** Whoever has it on their screen hears that it is over. */
  private async letGoOf(request: SosRequest): Promise<void> {
    this.request = null;
    this.stay.alerts.listOwn(null);
    await this.ends.end(request);
  }

  /** A call that the service shows for this connection, though this device knows nothing of it. */
  private get leftBehind(): SosRequest | null {
    const alert = this.state.activeSos.find(({ socketId }) => socketId === this.line.socketId);
    return alert ? this.requestBehind(alert) : null;
  }

  private requestBehind({ requestId }: SosAlert): SosRequest {
    return { room: this.line.roomName, requestId: requestId ?? newRequestId(), wasOut: true };
  }

  /** The channel goes on showing a call of theirs whose device has gone. */
  get isLeftElsewhere(): boolean {
    return this.stay.alerts.leftByMyOtherDevice !== undefined;
  }

  async endTheOneElsewhere(): Promise<void> {
    const { alerts } = this.stay;
    const alert = alerts.leftByMyOtherDevice;
    if (!alert) return;
    const request = this.requestBehind(alert);
    alerts.isEndedAs(request.requestId, alert);
    await this.ends.end(request);
  }

  /**
   * Somebody else has ended it. Some services know one call a person, and take the end of an earlier one for it, from
   * another device or late from here. So it is told again, and whoever meant it ends it once more.
   */
  wasEnded({ socketId, requestId }: SosPriorityCallState): void {
    const { request } = this;
    // Without an id, a call that was only asked for can't have been meant.
    const isTheSame = requestId === null ? OwnSos.isOut(this.sos) : requestId === request?.requestId;
    if (!isTheSame || socketId !== (this.line.socket?.id ?? this.line.socketId)) return;
    const now = performance.now();
    const mayBeAnothers = this.ends.areOwedHere || this.stay.alerts.mayHaveMyOtherDevicesHere;
    if (!this.isOn || !mayBeAnothers || now - this.doubtedAt < isEndedAgainWithin) this.isOver();
    else {
      this.doubtedAt = now;
      this.hear('inDoubt');
      void this.ask({ after: anotherIsToldWithin });
    }
  }

  private isOver(): void {
    if (this.request) this.ends.wasEnded(this.request);
    this.hear('refused', t('sos.notGranted'));
  }

  /** One of this person's is told as running, from whichever device. False where it goes on. */
  endsAgain(alert: SosAlert): boolean {
    const { request, ends } = this;
    if (request?.requestId !== alert.requestId) {
      if (ends.endAgain(alert)) return true;
      if (this.isOn && performance.now() - this.doubtedAt < anotherIsToldWithin) this.isOver();
      return false;
    }
    // Two devices have cut each other off, and the service has this one after all. Its caller never ended it.
    if (request && ends.over.delete(request.requestId) && this.sos.kind === 'stopped') void this.sosStart();
    return false;
  }

  /** From another device of theirs. Some services know one call a person, and take this for the end of the one from here. */
  anotherHasEnded({ requestId }: SosPriorityCallState): void {
    void this.remindTheChannel();
    this.ends.anotherHasEnded(requestId);
  }

  /** An account is in force. What its last run has left behind goes on. */
  takeUp(scopeId: string): void {
    if (scopeId === this.scopeId) return;
    const { store } = this.session;
    const { stands, request, over } = UnfinishedSos.read(store, scopeId);
    const countdown = SosCountdownStore.readActive(store, scopeId);
    if (!countdown) void store.removeKey('own_sos_raised_at');
    this.scopeId = scopeId;
    this.request = request;
    for (const ended of over) this.ends.over.set(ended.requestId, ended);
    if (countdown && (!stands || OwnSos.hasFailed(stands))) this.become({ kind: 'counting' });
    else if (stands) this.become(stands);
    void this.arrived();
  }

  /** Nothing goes out by itself when this account comes back. */
  accountLeft(): void {
    this.hear('noChannelComes', t('sos.notSentSignIn'));
  }

  /** After every change. In memory at once: the disk follows in its own time. */
  remember(): void {
    const { scopeId, sos, request } = this;
    const { store } = this.session;
    const isCounting = sos.kind === 'counting';
    if (!isCounting && SosCountdownStore.readActive(store, scopeId)) {
      void SosCountdownStore.clear(store, scopeId);
    }
    if (!OwnSos.isUnderWay(sos)) void store.removeKey('own_sos_raised_at');
    if (scopeId === null) return;
    // During a countdown, an earlier call can only be one that has stopped.
    const stands: OwnSos | null = isCounting && request ? { kind: 'stopped' } : UnfinishedSos.standsOf(sos);
    const kept = UnfinishedSos.keep(store, scopeId, { stands, request, over: [...this.ends.over.values()] });
    void kept.then((isKept) => {
      if (!isKept && this.isOn) this.isNotStored = true;
    });
  }
}

/** Null also for somebody in distress: two who call for help must not cut each other off again and again. */
function speakerOn(floor: PttFloorControlState): string | null {
  const isAnothers = !floor.local && PttFloorControlState.isTaken(floor);
  return isAnothers && !PttFloorControlState.isForAnSos(floor) ? floor.holderSocketId : null;
}

/** Microseconds, as services expect them. Two callers may ask in the same millisecond, and are not one. */
const newRequestId = (): string => `sos-${Date.now() * 1000 + Math.floor(Math.random() * 1000)}`;

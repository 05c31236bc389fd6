import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SosModel } from '../records/SosModel.ts';
import type { OwnSos } from '../sos/OwnSos.ts';
import type { SosEventSubmissionStatus } from '../sos/SosEventSubmissionState.ts';
import { type SosCaller, SosPriorityCallState } from '../sos/SosPriorityCallState.ts';
import { UnfinishedSos } from '../sos/UnfinishedSos.ts';
import { noAnswer } from './Requests.ts';
import { SessionPart } from './SessionPart.ts';
import { SosReports } from './SosReports.ts';
import { sosDecision } from './sosDecision.ts';

const notOnAChannel = 'sos_requires_joined_channel';
const asksAgainAfter = 2_000;

/** This person's own call for help. `SosAlerts` knows of everybody's. */
export class SosCalls extends SessionPart {
  private readonly reports = new SosReports(this.session);
  /** The socket id to which the own call was granted last; null until it was. */
  private grantedTo: string | null = null;
  /** The request that waits for its answer. */
  private asking: symbol | null = null;
  /** The latest call that was ended, as the service knows. Whoever was away then does not. */
  private over: SosCaller | null = null;
  /** The latest request was granted, and the connection has held since. */
  private isConfirmed = false;
  private nextAttempt: ReturnType<typeof setTimeout> | undefined;

  /** Follows what closes the microphone of a running call. It ends with the session's events. */
  start(): void {
    const { floorControl, releasePtt, disconnected } = this.session.events;
    floorControl.subscribe((floor) => {
      if (floor.status === 'reconnecting') this.isConfirmed = false;
      this.tellHowItStands();
      // A service that goes on to silence this person is not asked without a pause.
      if (PttFloorControlState.isFree(floor)) this.askAgainUnlessHeard(floor.local ? asksAgainAfter : 0);
    });
    // Where the floor decides who is heard, the one who spoke had taken it from them.
    releasePtt.subscribe(() => this.remindTheChannel());
    disconnected.subscribe(() => {
      this.isConfirmed = false;
      this.tellHowItStands();
    });
  }

  /** The microphone is open for the own call, without a press. */
  get isOnTheAir(): boolean {
    return this.state.sosRequestId !== null && this.session.microphone.wantsToBeHeard;
  }

  /** The same, or it is about to be opened. */
  get isHeard(): boolean {
    return this.asking !== null || this.isOnTheAir;
  }

  async sosStart(): Promise<void> {
    const { state, unfinished } = this;
    if (state.sosRequestId !== null || !this.mayCall()) return;
    // A call that stopped against their will goes on. Otherwise the others would see two.
    const goesOn = unfinished?.room === this.me.room && !unfinished.isEnded;
    state.sosRequestId = goesOn ? unfinished.requestId : newRequestId();
    await this.askToBeHeard(state.sosRequestId);
  }

  /** After a break nobody hears this person, and the others may not know whether they still need help. */
  async announceAgain(): Promise<void> {
    const { unfinished, me } = this;
    const { sosRequestId } = this.state;
    if (sosRequestId) {
      if (this.session.notices.allowsCustomerFeature('sos')) await this.askToBeHeard(sosRequestId);
    } else if (unfinished?.isEnded && unfinished.room === me.room) {
      await this.askForTheEnd({ ...me, requestId: unfinished.requestId });
    }
  }

  /** Some services tell whoever comes only what happens from then on. */
  tellNewcomers(): void {
    const { state, over, me } = this;
    this.remindTheChannel();
    // By now they may call for help from another device, and some services know one call a person.
    const mayCallElsewhere = state.activeSos.some(({ name }) => name === me.name);
    if (!state.isConnected || !me.room || over?.room !== me.room || mayCallElsewhere) return;
    void this.ask('end', { ...over, ...me });
  }

  /** Whatever is allowed by now, and whether the service can be told or not: the microphone closes. */
  async sosEnd(): Promise<void> {
    const { state, me, unfinished } = this;
    const requestId = unfinished?.requestId ?? this.session.alerts.requestIdOf(me.socketId) ?? newRequestId();
    const caller = { ...me, room: unfinished?.room ?? me.room, requestId };
    this.ownCallIsOver({ kind: 'none' });
    this.unfinished = { room: caller.room, requestId, isEnded: true };
    if (state.isConnected && me.room && me.room === caller.room && me.name && me.socketId) {
      const answer = await this.askForTheEnd(caller);
      const call =
        answer === noAnswer
          ? SosPriorityCallState.unanswered(caller, 'sos_end_timeout')
          : SosPriorityCallState.fromEndAck(answer, caller);
      // Another call may have begun meanwhile.
      if (state.sosRequestId !== null) return;
      state.sosCall = call;
      this.takeOwnOffTheList();
      void this.reports.report('end', caller);
      return;
    }
    this.takeOwnOffTheList();
    const reasonCode = 'sos_end_local_cleanup';
    this.session.notices.emitGuardrailNotice(reasonCode, t('sos.endedWithoutConnection'), { always: true });
    if (me.room) void this.reports.report('end', caller, { status: 'local_cleanup', reasonCode });
    else this.reports.submitted('end', 'disabled');
  }

  /** Somebody else may have ended it. What stood for it before a break ends without it. */
  wasEnded({ socketId, requestId }: SosPriorityCallState): void {
    const { sosRequestId, socket } = this.state;
    const isTheSame = requestId === null || requestId === sosRequestId;
    if (sosRequestId === null || !isTheSame || socketId !== (socket?.id ?? this.state.socketId)) return;
    this.ownCallIsOver(this.cutShort());
    this.unfinished = null;
    this.grantedTo = null;
  }

  isOwn({ socketId }: Pick<SosModel, 'socketId'>): boolean {
    return socketId === this.state.socketId || socketId === this.grantedTo;
  }

  /** No call for help goes along to another channel. The one that is left may still be raised there. */
  forgetChannel(): void {
    const { state, session } = this;
    session.alerts.forgetChannel();
    // Whoever left before the answer is told that nothing was sent.
    if (state.sosRequestId !== null && this.grantedTo === null) this.mustBeTakenBack();
    if (state.sosRequestId !== null) this.ownCallIsOver(this.cutShort());
    this.grantedTo = null;
    state.sosCall = SosPriorityCallState.idle;
    session.holds.holdForMySos(false);
  }

  /** Without interrupting anybody. Who is on the air may give way to it, so whoever has given way to them is silent. */
  private remindTheChannel(): void {
    const { sosRequestId: requestId } = this.state;
    if (!requestId || !this.isConfirmed || !this.isOnTheAir) return;
    void this.ask('start', { ...this.me, requestId }, { interrupts: false });
  }

  /** Somebody was in the way of a running call, or the service has silenced it or not answered. */
  private askAgainUnlessHeard(wait: number): void {
    const isUnheard = () => {
      if (this.state.sosRequestId === null || this.grantedTo === null || this.asking !== null) return false;
      // Two callers who took the floor from each other would both be heard in pieces.
      return this.isOnTheAir ? !this.isConfirmed : PttFloorControlState.isFree(this.state.currentFloorState);
    };
    if (!isUnheard()) return;
    clearTimeout(this.nextAttempt);
    this.nextAttempt = setTimeout(() => isUnheard() && void this.announceAgain(), wait);
  }

  /** The answer to the latest request counts: a break may have swallowed the one to an earlier. */
  private async askToBeHeard(requestId: string): Promise<void> {
    const { state, session } = this;
    const caller = { ...this.me, requestId };
    const asked = Symbol('asked');
    this.asking = asked;
    this.unfinished = { room: caller.room, requestId, isEnded: false };
    this.over = null;
    this.isConfirmed = false;
    clearTimeout(this.nextAttempt);
    this.tellHowItStands();
    session.holds.holdForMySos(true);
    state.sosCall = SosPriorityCallState.requesting(caller);
    this.interruptTheTalk();
    const isRunning = this.grantedTo !== null;
    // The answer may be late or get lost, and whoever was heard before need not wait for it.
    if (isRunning) session.microphone.startRecord();

    const answer = await this.ask('start', caller);
    // They may have ended it, or left, before it was answered. Nobody's microphone opens then.
    if (state.sosRequestId !== requestId || this.asking !== asked) return;
    this.asking = null;
    // A call that is out stays raised. Without a connection it is asked again when that is back.
    if (answer === noAnswer && isRunning) {
      if (state.isConnected) this.askAgainUnlessHeard(asksAgainAfter);
      return;
    }
    const call =
      answer === noAnswer
        ? SosPriorityCallState.unanswered(caller, 'sos_priority_timeout')
        : SosPriorityCallState.fromStartAck(answer, caller);
    state.sosCall = call;
    if (call.status !== 'granted') return this.notGranted(caller, call);

    session.microphone.startRecord();
    const others = state.activeSos.filter((alert) => !this.isOwn(alert));
    state.activeSos = [...others, { ...this.me, latitude: null, longitude: null }];
    this.grantedTo = caller.socketId;
    this.isConfirmed = true;
    this.tellHowItStands();
    session.alerts.settleTheFloor();
    session.events.sosStarted.next(state.activeSos);
    if (isRunning) return;
    void this.reports.report('start', caller);
    session.notices.recordAuditAction({
      category: 'sos',
      outcome: 'succeeded',
      channelScopePresent: true,
      trigger: 'sos_start',
    });
  }

  private async askForTheEnd(caller: SosCaller): Promise<unknown> {
    const answer = await this.ask('end', caller);
    if (answer !== noAnswer && this.unfinished?.requestId === caller.requestId) {
      this.unfinished = null;
      this.over = caller;
    }
    return answer;
  }

  private notGranted(caller: SosCaller, { status, reasonCode }: SosPriorityCallState): void {
    const isUnanswered = status === 'timeout';
    const wasOut = this.grantedTo !== null;
    const why = t(isUnanswered ? 'sos.noAnswer' : 'sos.notGranted');
    this.ownCallIsOver(wasOut ? { kind: 'stopped' } : { kind: 'notSent', why });
    if (this.state.activeSos.some((alert) => this.isOwn(alert))) this.takeOwnOffTheList();
    this.grantedTo = null;
    if (isUnanswered) {
      // It may be granted yet: then everybody would listen for somebody whose microphone is closed.
      this.mustBeTakenBack();
      void this.askForTheEnd(caller);
    } else if (!wasOut) this.unfinished = null;
    const floor = PttFloorControlState.refused(
      isUnanswered ? 'timeout' : 'denied',
      reasonCode ?? 'sos_priority_denied',
      caller,
    );
    this.showRefusal(t('sos.notGranted'), floor, 'failed');
  }

  /** Whoever ended it: this person is not heard any more without a press. */
  private ownCallIsOver(outcome: OwnSos): void {
    this.state.sosRequestId = null;
    this.asking = null;
    clearTimeout(this.nextAttempt);
    this.session.holds.holdForMySos(false);
    this.session.microphone.stopRecord();
    this.session.alerts.settleTheFloor();
    this.session.events.ownSos.next(outcome);
  }

  /** Now, or as soon as the person is on that channel again. */
  private mustBeTakenBack(): void {
    const { unfinished } = this;
    if (unfinished) this.unfinished = { ...unfinished, isEnded: true };
  }

  private cutShort(): OwnSos {
    return this.grantedTo === null ? { kind: 'notSent', why: t('sos.noChannel') } : { kind: 'stopped' };
  }

  private tellHowItStands(): void {
    const { events, microphone } = this.session;
    if (this.state.sosRequestId === null) return;
    if (this.grantedTo === null) events.ownSos.next({ kind: 'sending' });
    else if (!this.isConfirmed) events.ownSos.next({ kind: 'unconfirmed' });
    else events.ownSos.next({ kind: microphone.wantsToBeHeard ? 'live' : 'notHeard' });
  }

  private get unfinished(): UnfinishedSos | null {
    return UnfinishedSos.read(this.session.store);
  }

  private set unfinished(sos: UnfinishedSos | null) {
    UnfinishedSos.keep(this.session.store, sos);
  }

  private get me() {
    const { roomName: room, displayName: name, socketId } = this.state;
    return { room, name, socketId };
  }

  /** Says why, if they may not. */
  private mayCall(): boolean {
    const { state, session } = this;
    const { room, name, socketId } = this.me;
    const refusal = whyAFeatureIsRefused(
      'sos',
      CustomerFeaturePolicySnapshot.fromPrefs(session.store).decision('sos'),
    );
    // From here nothing goes to the branch chat by itself, so that must not be promised.
    const why = refusal === t('ptt.refused.sos') ? t('sos.notTurnedOn') : refusal;
    if (!session.notices.allowsCustomerFeature('sos', why)) {
      session.events.ownSos.next({ kind: 'notSent', why });
      return this.noteRefusal('sos_policy_disabled');
    }
    if (!session.notices.allowsCustomerFeature('webrtcPtt', t('sos.noVoice'))) {
      session.events.ownSos.next({ kind: 'notSent', why: t('sos.noVoice') });
      return this.noteRefusal('sos_requires_approved_ptt');
    }
    const denied = (reason: string) =>
      PttFloorControlState.refused('denied', reason, { room: room || null, name: name || null });
    if (!room || !name || !socketId) {
      return this.refuse(t('sos.noChannel'), denied(notOnAChannel));
    }
    const { allowed, reason } = sosDecision(session.store);
    if (!allowed) return this.refuse(t('sos.notApproved'), denied(reason));
    if (state.isConnected) return true;
    const offline = PttFloorControlState.reconnecting(name, 'sos_socket_not_connected', room);
    return this.refuse(t('sos.noConnection'), offline);
  }

  private refuse(why: string, floor: PttFloorControlState): false {
    this.session.events.ownSos.next({ kind: 'notSent', why });
    return this.showRefusal(why, floor);
  }

  /** They must know at once, however lately they were told the same. */
  private showRefusal(
    message: string,
    floor: PttFloorControlState,
    submission: SosEventSubmissionStatus = 'disabled',
  ): false {
    const { session } = this;
    const reason = floor.reasonCode ?? floor.status;
    session.microphone.stopRecord();
    session.notices.emitGuardrailNotice(reason, message, { always: true });
    session.floor.emitFloorState(floor);
    return this.noteRefusal(reason, submission);
  }

  private noteRefusal(reasonCode: string, submission: SosEventSubmissionStatus = 'disabled'): false {
    this.reports.submitted('start', submission);
    this.session.notices.recordAuditAction({
      category: 'sos',
      outcome: 'denied',
      channelScopePresent: reasonCode !== notOnAChannel && this.state.hasActiveJoinSession,
      reasonCode,
    });
    return false;
  }

  /** A call for help comes before whatever is being said. */
  private interruptTheTalk(): void {
    const { state, session } = this;
    const { status, requestId } = state.currentFloorState;
    if (status !== 'requesting' && status !== 'granted') return;
    const { room, name } = this.me;
    session.microphone.stopRecord();
    session.floor.emitFloorState({
      ...PttFloorControlState.idle,
      status: 'released',
      local: true,
      room,
      name,
      requestId,
      reasonCode: 'sos_priority_interrupted_ptt',
    });
  }

  private ask(
    action: 'start' | 'end',
    { room, name, socketId, requestId }: SosCaller,
    { interrupts = action === 'start' } = {},
  ): Promise<unknown> {
    const { lastPosition: location } = this.state;
    return this.session.requests.socketRequestResponseWithTimeout(`ptt-${action}-sos`, {
      room,
      name,
      socket_id: socketId,
      request_id: requestId,
      priority: 'emergency',
      interrupt_floor: interrupts,
      action,
      ...(action === 'start' && location && { location }),
    });
  }

  private takeOwnOffTheList(): void {
    const { state, session } = this;
    state.activeSos = state.activeSos.filter((alert) => !this.isOwn(alert));
    this.grantedTo = null;
    if (state.activeSos.length === 0) state.sosCall = SosPriorityCallState.idle;
    session.events.sosEnded.next(state.activeSos);
  }
}

/** Microseconds, as services expect them. */
const newRequestId = (): string => `sos-${Date.now() * 1000}`;

import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { SosModel } from '../records/SosModel.ts';
import type { OwnSos } from '../sos/OwnSos.ts';
import type { SosEventSubmissionStatus } from '../sos/SosEventSubmissionState.ts';
import { type SosCaller, SosPriorityCallState } from '../sos/SosPriorityCallState.ts';
import { noAnswer } from './Requests.ts';
import { SessionPart } from './SessionPart.ts';
import { SosReports } from './SosReports.ts';
import { sosDecision } from './sosDecision.ts';

const notOnAChannel = 'sos_requires_joined_channel';
const asksAgainAfter = 2_000;
const runningAlertsAreToldWithin = 3_000;

/** Cries for help on the channel: this person's own, and the others'. */
export class SosCalls extends SessionPart {
  private readonly reports = new SosReports(this.session);
  /** The socket id to which the own call was granted last; null until it was. */
  private grantedTo: string | null = null;
  /** The request that waits for its answer. */
  private asking: symbol | null = null;
  /** An own call that was ended while the service could not be told. */
  private untoldEnd: SosCaller | null = null;
  /** The latest request was granted, and the connection has held since. */
  private isConfirmed = false;
  private nextAttempt: ReturnType<typeof setTimeout> | undefined;
  /** The request behind each alert, by socket id. */
  private readonly requestIds = new Map<string, string | null>();
  /** The socket ids of the others' alerts of which nothing was heard since a break. */
  private doubted = new Set<string>();
  private nextLook: ReturnType<typeof setTimeout> | undefined;

  /** Follows what closes the microphone of a running call. It ends with the session's events. */
  start(): void {
    const { floorControl, disconnected } = this.session.events;
    floorControl.subscribe(({ status }) => {
      if (status === 'reconnecting') this.isConfirmed = false;
      this.tellHowItStands();
    });
    disconnected.subscribe(() => {
      this.isConfirmed = false;
      this.tellHowItStands();
    });
  }

  /** The microphone is open for the own call, or about to be, without a press. */
  get isHeard(): boolean {
    if (this.state.sosRequestId === null) return false;
    return this.asking !== null || this.session.microphone.wantsToBeHeard;
  }

  async sosStart(): Promise<void> {
    const { state } = this;
    if (state.sosRequestId !== null || !this.mayCall()) return;
    state.sosRequestId = newRequestId();
    await this.askToBeHeard(state.sosRequestId);
  }

  /** After a break nobody hears this person, and the others may not know whether they still need help. */
  async announceAgain(): Promise<void> {
    const { untoldEnd } = this;
    const { sosRequestId } = this.state;
    if (sosRequestId) {
      if (this.session.notices.allowsCustomerFeature('sos')) await this.askToBeHeard(sosRequestId);
    } else if (untoldEnd) await this.askForTheEnd({ ...untoldEnd, ...this.me });
  }

  /** Back on the channel. An end that was told during the break is never told again. */
  doubtTheOthersAlerts(): void {
    const others = this.state.activeSos.filter((alert) => !this.isOwn(alert));
    this.doubted = new Set(others.map(({ socketId }) => socketId));
    this.lookAtTheDoubtedSoon();
  }

  /** Whatever is allowed by now, and whether the service can be told or not: the microphone closes. */
  async sosEnd(): Promise<void> {
    const { state, me } = this;
    // The service may have kept a call from before the app was started anew.
    const kept = this.requestIds.get(me.socketId);
    const known = state.sosRequestId ?? kept ?? (state.sosCall.local ? state.sosCall.requestId : null);
    const caller = { ...me, requestId: known ?? newRequestId() };
    this.ownCallIsOver({ kind: 'none' });
    if (known) this.untoldEnd = caller;
    if (state.isConnected && me.room && me.name && me.socketId) {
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

  get ofColleagues(): readonly SosModel[] {
    return this.state.activeSos.filter((alert) => !this.isOwn(alert));
  }

  alertStarted(payload: unknown): void {
    const { state, session } = this;
    const alert = SosModel.fromJson(payload);
    if (!alert) return;
    const { room, name, socketId } = alert;
    const call = SosPriorityCallState.fromRemoteEvent(payload, 'granted');
    if (!state.activeSos.some((one) => one.socketId === socketId)) {
      // Where a service was started anew, no end ever comes for the caller's earlier connection.
      const isEarlier = (one: SosModel) =>
        call.requestId !== null && one.name === name && this.requestIds.get(one.socketId) === call.requestId;
      state.activeSos = [...state.activeSos.filter((one) => !isEarlier(one)), alert];
    }
    this.requestIds.set(socketId, call.requestId);
    this.doubted.delete(socketId);
    state.sosCall = call;
    if (socketId.trim() && !this.isOwn(alert)) {
      session.microphone.stopRecord();
      const { requestId } = call;
      const reasonCode = 'sos_priority_active';
      session.floor.emitFloorState({
        ...PttFloorControlState.idle,
        status: 'busy',
        room,
        name,
        requestId,
        reasonCode,
      });
    }
    session.events.sosStarted.next(state.activeSos);
  }

  alertEnded(payload: unknown): void {
    const { state, session } = this;
    const alert = SosModel.fromJson(payload);
    if (!alert) return;
    const call = SosPriorityCallState.fromRemoteEvent(payload, 'ended');
    if (this.isTheOwnCall(call)) {
      this.ownCallIsOver(this.cutShort());
      this.grantedTo = null;
    }
    const wasAnothers = state.activeSos.some((one) => one.socketId === alert.socketId && !this.isOwn(one));
    this.requestIds.delete(alert.socketId);
    state.activeSos = state.activeSos.filter(({ socketId }) => socketId !== alert.socketId);
    const isOver = state.activeSos.length === 0;
    if (isOver || state.sosCall.socketId === alert.socketId) state.sosCall = call;
    if (isOver && state.currentFloorState.reasonCode === 'sos_priority_active') {
      session.floor.emitFloorState(PttFloorControlState.idle);
    }
    session.events.sosEnded.next(state.activeSos);
    // Theirs had closed the microphone of this person's.
    const wasTheLast = wasAnothers && state.activeSos.every((one) => this.isOwn(one));
    if (wasTheLast && state.sosRequestId !== null && !this.isHeard) void this.announceAgain();
  }

  /** No call for help goes along to another channel. */
  forgetChannel(): void {
    const { state, session } = this;
    const hadAlerts = state.activeSos.length > 0;
    if (state.sosRequestId !== null) this.ownCallIsOver(this.cutShort());
    state.activeSos = [];
    this.requestIds.clear();
    clearTimeout(this.nextLook);
    this.grantedTo = null;
    this.untoldEnd = null;
    state.sosCall = SosPriorityCallState.idle;
    session.holds.holdForMySos(false);
    if (hadAlerts) session.events.sosEnded.next([]);
  }

  private lookAtTheDoubtedSoon(): void {
    clearTimeout(this.nextLook);
    if (this.state.activeSos.some(({ socketId }) => this.doubted.has(socketId))) {
      this.nextLook = setTimeout(() => this.dropTheDoubted(), runningAlertsAreToldWithin);
    }
  }

  /** A running call is told again, or keeps the floor taken. No end was heard, so none goes without a word. */
  private dropTheDoubted(): void {
    const { isConnected, currentFloorState: floor, participants, activeSos } = this.state;
    // The next join looks again.
    if (!isConnected || floor.status === 'reconnecting') return;
    const isTaken = floor.status === 'busy' || floor.status === 'granted';
    for (const { room, name, socketId } of activeSos) {
      const mayGoOn = isTaken && participants.some((one) => one.socketId === socketId);
      if (!this.doubted.has(socketId) || mayGoOn) continue;
      this.alertEnded({ room, name, socket_id: socketId });
      const words = t('sos.goneInABreak', { name: name.trim() || t('ptt.someone') });
      AppNotifications.instance.show(words, { type: 'warning', duration: 20_000, whenLocked: true });
    }
    this.lookAtTheDoubtedSoon();
  }

  /** The answer to the latest request counts: a break may have swallowed the one to an earlier. */
  private async askToBeHeard(requestId: string): Promise<void> {
    const { state, session } = this;
    const caller = { ...this.me, requestId };
    const asked = Symbol('asked');
    this.asking = asked;
    this.isConfirmed = false;
    clearTimeout(this.nextAttempt);
    this.tellHowItStands();
    session.holds.holdForMySos(true);
    state.sosCall = SosPriorityCallState.requesting(caller);
    this.interruptTheTalk();

    const answer = await this.ask('start', caller);
    // They may have ended it, or left, before it was answered. Nobody's microphone opens then.
    if (state.sosRequestId !== requestId || this.asking !== asked) return;
    this.asking = null;
    const isRunning = this.grantedTo !== null;
    // A call that is out stays raised. Without a connection it is asked again when that is back.
    if (answer === noAnswer && isRunning) {
      if (state.isConnected) this.nextAttempt = setTimeout(() => void this.announceAgain(), asksAgainAfter);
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
    this.untoldEnd = null;
    this.isConfirmed = true;
    this.tellHowItStands();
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
    if (answer !== noAnswer && this.untoldEnd?.requestId === caller.requestId) this.untoldEnd = null;
    return answer;
  }

  private notGranted(caller: SosCaller, { status, reasonCode }: SosPriorityCallState): void {
    const isUnanswered = status === 'timeout';
    const why = t(isUnanswered ? 'sos.noAnswer' : 'sos.notGranted');
    this.ownCallIsOver(this.grantedTo === null ? { kind: 'notSent', why } : { kind: 'stopped' });
    if (this.state.activeSos.some((alert) => this.isOwn(alert))) this.takeOwnOffTheList();
    this.grantedTo = null;
    if (isUnanswered) {
      // It may be granted yet: then everybody would listen for somebody whose microphone is closed.
      this.untoldEnd = caller;
      void this.askForTheEnd(caller);
    }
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
    this.session.events.ownSos.next(outcome);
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

  /** Somebody else may end it. What stood for it before a break ends without it. */
  private isTheOwnCall({ socketId, requestId }: SosPriorityCallState): boolean {
    const { sosRequestId, socket } = this.state;
    const isTheSame = requestId === null || requestId === sosRequestId;
    return sosRequestId !== null && isTheSame && socketId === (socket?.id ?? this.state.socketId);
  }

  private isOwn({ socketId }: Pick<SosModel, 'socketId'>): boolean {
    return socketId === this.state.socketId || socketId === this.grantedTo;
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

  private ask(action: 'start' | 'end', { room, name, socketId, requestId }: SosCaller): Promise<unknown> {
    const { lastPosition: location } = this.state;
    return this.session.requests.socketRequestResponseWithTimeout(`ptt-${action}-sos`, {
      room,
      name,
      socket_id: socketId,
      request_id: requestId,
      priority: 'emergency',
      interrupt_floor: action === 'start',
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

import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { SosModel } from '../records/SosModel.ts';
import type { SosEventSubmissionStatus } from '../sos/SosEventSubmissionState.ts';
import { type SosCaller, SosPriorityCallState } from '../sos/SosPriorityCallState.ts';
import { noAnswer } from './Requests.ts';
import { SessionPart } from './SessionPart.ts';
import { SosReports } from './SosReports.ts';
import { sosDecision } from './sosDecision.ts';

const notOnAChannel = 'sos_requires_joined_channel';

/** Cries for help on the channel: this person's own, and the others'. */
export class SosCalls extends SessionPart {
  private readonly reports = new SosReports(this.session);
  /** The socket id to which the own call was granted last; null until it was. */
  private grantedTo: string | null = null;
  /** The request that waits for its answer. */
  private asking: symbol | null = null;
  /** An own call that was ended while the service could not be told. */
  private untoldEnd: SosCaller | null = null;

  /** The microphone is open for the own call, or about to be, without a press. */
  get isHeard(): boolean {
    if (this.state.sosRequestId === null) return false;
    return this.asking !== null || this.session.microphone.wantsToBeHeard;
  }

  async sosStart(): Promise<void> {
    const { state } = this;
    if (!this.mayCall() || state.sosRequestId !== null) return;
    state.sosRequestId = newRequestId();
    this.untoldEnd = null;
    await this.askToBeHeard(state.sosRequestId);
  }

  /** After a break nobody hears this person, and the others may not know whether they still need help. */
  async announceAgain(): Promise<void> {
    const { untoldEnd } = this;
    const { sosRequestId } = this.state;
    if (untoldEnd) await this.askForTheEnd({ ...untoldEnd, ...this.me });
    else if (sosRequestId && this.session.notices.allowsCustomerFeature('sos')) {
      await this.askToBeHeard(sosRequestId);
    }
  }

  /** Whatever is allowed by now, and whether the service can be told or not: the microphone closes. */
  async sosEnd(): Promise<void> {
    const { state, me } = this;
    const known = state.sosRequestId ?? (state.sosCall.local ? state.sosCall.requestId : null);
    const caller = { ...me, requestId: known ?? newRequestId() };
    this.ownCallIsOver();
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

  alertStarted(payload: unknown): void {
    const { state, session } = this;
    const alert = SosModel.fromJson(payload);
    if (!alert) return;
    const { room, name, socketId } = alert;
    if (!state.activeSos.some((one) => one.socketId === socketId))
      state.activeSos = [...state.activeSos, alert];
    const call = SosPriorityCallState.fromRemoteEvent(payload, 'granted');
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
      this.ownCallIsOver();
      this.grantedTo = null;
    }
    state.activeSos = state.activeSos.filter(({ socketId }) => socketId !== alert.socketId);
    const isOver = state.activeSos.length === 0;
    if (isOver || state.sosCall.socketId === alert.socketId) state.sosCall = call;
    if (isOver && state.currentFloorState.reasonCode === 'sos_priority_active') {
      session.floor.emitFloorState(PttFloorControlState.idle);
    }
    session.events.sosEnded.next(state.activeSos);
  }

  /** No call for help goes along to another channel. */
  forgetChannel(): void {
    const { state, session } = this;
    const hadAlerts = state.activeSos.length > 0;
    state.activeSos = [];
    state.sosRequestId = null;
    this.grantedTo = null;
    this.untoldEnd = null;
    state.sosCall = SosPriorityCallState.idle;
    session.holds.holdForMySos(false);
    if (hadAlerts) session.events.sosEnded.next([]);
  }

  /** The answer to the latest request counts: a break may have swallowed the one to an earlier. */
  private async askToBeHeard(requestId: string): Promise<void> {
    const { state, session } = this;
    const caller = { ...this.me, requestId };
    const asked = Symbol('asked');
    this.asking = asked;
    session.holds.holdForMySos(true);
    state.sosCall = SosPriorityCallState.requesting(caller);
    this.interruptTheTalk();

    const answer = await this.ask('start', caller);
    // They may have ended it, or left, before it was answered. Nobody's microphone opens then.
    if (state.sosRequestId !== requestId || this.asking !== asked) return;
    this.asking = null;
    const isRunning = this.grantedTo !== null;
    // The connection broke once more. It is asked again when that is back.
    if (answer === noAnswer && isRunning && !state.isConnected) return;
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
    this.ownCallIsOver();
    if (this.grantedTo !== null) this.takeOwnOffTheList();
    const floor = PttFloorControlState.refused(
      status === 'timeout' ? status : 'denied',
      reasonCode ?? 'sos_priority_denied',
      caller,
    );
    this.refuse(t('sos.notGranted'), floor, 'failed');
  }

  /** Whoever ended it: this person is not heard any more without a press. */
  private ownCallIsOver(): void {
    this.state.sosRequestId = null;
    this.session.holds.holdForMySos(false);
    this.session.microphone.stopRecord();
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
    if (!session.notices.allowsCustomerFeature('sos')) return this.noteRefusal('sos_policy_disabled');
    if (!session.notices.allowsCustomerFeature('webrtcPtt', t('sos.noVoice'))) {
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

  /** They must know at once, however lately they were told the same. */
  private refuse(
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

import { t } from '../../ui/texts/PttLocalizations.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { SosModel } from '../records/SosModel.ts';
import type { SosEventSubmissionStatus } from '../SosEventSubmissionState.ts';
import { type SosCaller, SosPriorityCallState } from '../SosPriorityCallState.ts';
import { noAnswer } from './Requests.ts';
import type { SosEvent, SosEventReportResult } from './SessionHooks.ts';
import { SessionPart } from './SessionPart.ts';
import { sosDecision } from './sosDecision.ts';

const submissions: Readonly<Record<SosEventReportResult, SosEventSubmissionStatus>> = {
  sent: 'acknowledged',
  queued: 'pending',
  skippedPolicyUnavailable: 'disabled',
  skippedEndpointUnavailable: 'disabled',
  skippedQueueDisabled: 'failed',
  skippedServerDenied: 'failed',
};

/** Cries for help on the channel: this person's own, and the others'. */
export class SosCalls extends SessionPart {
  /** The microphone is open for the own call, without a press. */
  get isHeard(): boolean {
    return this.state.sosRequestId !== null && this.session.microphone.wantsToBeHeard;
  }

  async sosStart(): Promise<void> {
    const { state, session } = this;
    const isOn = state.sosCall.status === 'requesting' || this.isMineRunning;
    if (!this.mayCall() || (state.sosRequestId !== null && isOn)) return;
    const requestId = newRequestId();
    const caller = { ...this.me, requestId };
    state.sosRequestId = requestId;
    state.sosCall = SosPriorityCallState.requesting(caller);
    session.holds.holdForMySos(true);
    this.interruptTheTalk();

    const answer = await this.ask('start', caller);
    // They may have ended it, or left, before it was answered. Nobody's microphone opens then.
    if (state.sosRequestId !== requestId) return;
    const call =
      answer === noAnswer
        ? SosPriorityCallState.unanswered(caller, 'sos_priority_timeout')
        : SosPriorityCallState.fromStartAck(answer, caller);
    state.sosCall = call;
    if (call.status !== 'granted') {
      state.sosRequestId = null;
      session.holds.holdForMySos(false);
      const status = call.status === 'timeout' ? 'timeout' : 'denied';
      const reason = call.reasonCode ?? 'sos_priority_denied';
      this.refuse(t('sos.notGranted'), PttFloorControlState.refused(status, reason, caller), 'failed');
      return;
    }
    session.microphone.startRecord();
    const others = state.activeSos.filter(({ socketId }) => socketId !== caller.socketId);
    state.activeSos = [...others, { ...this.me, latitude: null, longitude: null }];
    session.events.sosStarted.next(state.activeSos);
    void this.report('start', caller);
    session.notices.recordAuditAction({
      category: 'sos',
      outcome: 'succeeded',
      channelScopePresent: true,
      trigger: 'sos_start',
    });
  }

  /** Whatever is allowed by now, and whether the service can be told or not: the microphone closes. */
  async sosEnd(): Promise<void> {
    const { state, session } = this;
    const { me } = this;
    const known = state.sosRequestId ?? (state.sosCall.local ? state.sosCall.requestId : null);
    const caller = { ...me, requestId: known ?? newRequestId() };
    state.sosRequestId = null;
    session.holds.holdForMySos(false);
    session.microphone.stopRecord();
    if (state.isConnected && me.room && me.name && me.socketId) {
      const answer = await this.ask('end', caller);
      const call =
        answer === noAnswer
          ? SosPriorityCallState.unanswered(caller, 'sos_end_timeout')
          : SosPriorityCallState.fromEndAck(answer, caller);
      // Another call may have begun meanwhile.
      if (state.sosRequestId !== null) return;
      state.sosCall = call;
      this.drop(me.socketId);
      void this.report('end', caller);
      return;
    }
    this.drop(me.socketId);
    const reasonCode = 'sos_end_local_cleanup';
    session.notices.emitGuardrailNotice(reasonCode, t('sos.endedWithoutConnection'), { always: true });
    if (me.room) void this.report('end', caller, { status: 'local_cleanup', reasonCode });
    else this.submitted('end', 'disabled');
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
    if (socketId.trim() && socketId.trim() !== state.socketId) {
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
    // Somebody else may have ended this person's own. It is not to begin anew after the next break.
    if (call.requestId === state.sosRequestId) state.sosRequestId = null;
    state.activeSos = state.activeSos.filter(({ socketId }) => socketId !== alert.socketId);
    const isOver = state.activeSos.length === 0;
    if (isOver || state.sosCall.socketId === alert.socketId) state.sosCall = call;
    if (isOver && state.currentFloorState.reasonCode === 'sos_priority_active') {
      session.floor.emitFloorState(PttFloorControlState.idle);
    }
    session.events.sosEnded.next(state.activeSos);
  }

  /** After a break nobody may know any more that this person still needs help, and nobody hears them. */
  async announceAgain(room: string): Promise<void> {
    const { state, session } = this;
    const { sosRequestId: requestId } = state;
    if (!requestId || !session.notices.allowsCustomerFeature('sos')) return;
    const caller = { ...this.me, room, requestId };
    const answer = await this.ask('start', caller);
    if (state.sosRequestId !== requestId || answer === noAnswer) return;
    if (SosPriorityCallState.fromStartAck(answer, caller).status === 'granted')
      session.microphone.startRecord();
  }

  /** No call for help goes along to another channel. */
  forgetChannel(): void {
    const { state, session } = this;
    const hadAlerts = state.activeSos.length > 0;
    state.activeSos = [];
    state.sosRequestId = null;
    state.sosCall = SosPriorityCallState.idle;
    session.holds.holdForMySos(false);
    if (hadAlerts) session.events.sosEnded.next([]);
  }

  private get isMineRunning(): boolean {
    return this.state.activeSos.some(({ socketId }) => socketId === this.state.socketId);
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
      return this.refuse(t('sos.noChannel'), denied('sos_requires_joined_channel'));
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
    this.submitted('start', submission);
    this.session.notices.recordAuditAction({
      category: 'sos',
      outcome: 'denied',
      channelScopePresent: this.state.hasActiveJoinSession,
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

  private drop(socketId: string): void {
    const { state, session } = this;
    state.activeSos = state.activeSos.filter((one) => one.socketId !== socketId);
    if (state.activeSos.length === 0) state.sosCall = SosPriorityCallState.idle;
    session.events.sosEnded.next(state.activeSos);
  }

  /** To the organisation's server, which knows nothing of what goes on between the members. */
  private async report(
    type: SosEvent['type'],
    { room, requestId }: SosCaller,
    { status, reasonCode }: { status: string; reasonCode: string | null } = this.state.sosCall,
  ): Promise<void> {
    this.submitted(type, 'pending');
    const event = {
      type,
      requestId: requestId ?? '',
      channelId: room ?? '',
      signalingStatus: status,
      reasonCode,
    };
    const result = await this.session.hooks.reportSosEvent(event).catch(() => null);
    this.submitted(type, result ? submissions[result] : 'failed');
  }

  private submitted(type: SosEvent['type'], status: SosEventSubmissionStatus): void {
    const message = t(`sos.report.${status}`, { what: t(`sos.report.${type}`) });
    this.session.events.sosSubmission.next({ status, message });
  }
}

/** Microseconds, as services expect them. */
const newRequestId = (): string => `sos-${Date.now() * 1000}`;

import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { textForm } from '../../account/contract/contractReaders.ts';
import { quietly } from '../../account/session/quietly.ts';
import { LogRedaction } from '../../host/LogRedaction.ts';
import { readObject, readText } from '../../host/readers.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { SessionPart } from './SessionPart.ts';
import { SessionWholeness } from './SessionWholeness.ts';

const seconds = 1000;

/** Between one attempt and the next. The last one repeats for as long as it takes. */
const rejoinDelays = [1, 2, 4, 8, 15, 30];

/** No later attempt would be answered in another way. */
const refusalsForGood: ReadonlySet<string> = new Set([
  'customer_channel_denied',
  'rtc_admission_denied',
  'customer_account_banned',
  'customer_account_disabled',
  'customer_device_rejected',
  'customer_device_pending',
  'customer_admin_rejected',
]);

/** A channel comes back by itself, whatever took it away, until the person leaves or is refused for good. */
export class Recovery extends SessionPart {
  /** Told when a channel is refused for good. Without it, the channel is just left. */
  onRejoinRefused: ((code: string) => unknown) | null = null;

  private rejoinTimer: ReturnType<typeof setTimeout> | undefined;
  private rejoinAttempt = 0;
  /** Since when the session is missing. */
  private missingSince: number | null = null;
  private watchdog: ReturnType<typeof setInterval> | undefined;
  private lastMediaLossRejoinAt = -Infinity;
  /** Goes up when the session stands again or is wanted no more: what an older attempt learns is then nobody's. */
  private recovery = 0;

  scheduleRejoin(why: string): void {
    this.cancelRejoin();
    const { hasActiveJoinSession: has_session } = this.state;
    VoiceTrace.event('rejoin.scheduled', { why, attempt: this.rejoinAttempt, has_session });
    if (!has_session) return;
    const delay = (rejoinDelays[this.rejoinAttempt] ?? rejoinDelays.at(-1) ?? 0) * seconds;
    this.rejoinAttempt += 1;
    const wait = Math.max(delay, this.session.guardrails.reconnectDecision().delay);
    this.rejoinTimer = setTimeout(() => void this.rejoin(why), wait);
  }

  /** There is a session again, or none is wanted. */
  rejoinSucceeded(): void {
    this.cancelRejoin();
    this.recovery += 1;
    this.rejoinAttempt = 0;
    this.missingSince = null;
    this.state.reconnecting = false;
    this.session.guardrails.recordReconnectSucceeded();
  }

  /** Whatever kept the session away may be over: the next attempts come quickly again. */
  startOver(): void {
    this.rejoinAttempt = 0;
  }

  /** From now on somebody looks every ten seconds whether the session still stands. */
  startRecoveryWatchdog(): void {
    this.watchdog ??= setInterval(() => this.lookAfterTheSession(), 10 * seconds);
  }

  stopRecoveryWatchdog(): void {
    clearInterval(this.watchdog);
    this.watchdog = undefined;
    this.missingSince = null;
  }

  sessionIsMissing(why: string, startOver = false): void {
    this.missSession();
    if (startOver) this.startOver();
    this.scheduleRejoin(why);
  }

  /** The connection broke without anybody here having closed it. */
  handleUnexpectedDisconnect(reasonCode = 'socket_disconnected'): void {
    const { state, session } = this;
    const { hasActiveJoinSession: has_session, currentRoom: room } = state;
    VoiceTrace.event('signaling.dropped', { why: reasonCode, has_session, room });
    if (!has_session) return;
    session.lifecycle.move('recovering', 'signaling', reasonCode);
    session.answer.abandon();
    session.microphone.stopRecord();
    session.media.resetMediaSession();
    const floor = PttFloorControlState.reconnecting(state.displayName, reasonCode, state.roomName);
    session.floor.emitFloorState(floor);
    session.guardrails.recordDisconnect();
    session.notices.emitGuardrailNotice(reasonCode, 'The connection is poor. Corvane is still trying.', {
      aboutConnection: true,
    });
    state.forgetCurrentRoom();
    session.events.disconnected.next();
    this.sessionIsMissing(reasonCode);
  }

  /** There is a connection again. Only what was lost is made anew. */
  async resyncAfterReconnect(): Promise<void> {
    const { state, session } = this;
    const { lifecycle } = session;
    if (lifecycle.isProgressing) return VoiceTrace.event('resync.waited_for_join');
    const now = this.sessionNow();
    const { phase } = now;
    const lost = SessionWholeness.whatWasLost(now);
    if (SessionWholeness.lostNothing(now)) {
      return VoiceTrace.event('resync.nothing_was_lost', { room: state.currentRoom, phase, lost });
    }
    VoiceTrace.event('resync.rebuilding', { lost, phase });
    const { rejoinRoom: room, displayName: name, socket } = state;
    if (socket?.id) await session.store.setStringValue('socket_id', socket.id);
    if (!room || !name) return;
    state.forgetCurrentRoom();
    void session.joining.joinRoom(room, name);
    setTimeout(() => {
      session.roster.announceMyself();
      session.sos.announceAgain(room);
    }, 2 * seconds);
  }

  /** The person looks at the app again, perhaps after hours. */
  async ensureChannelSession(): Promise<void> {
    const { state, session } = this;
    if (!state.hasActiveJoinSession) return;
    if (state.isConnected && state.currentRoom && state.sendTransport) {
      await session.sync.syncChannelState('resumed');
      session.sync.startChannelSync();
      return;
    }
    this.missSession();
    this.startOver();
    session.guardrails.recordNetworkChanged();
    if (state.isConnected) await this.resyncAfterReconnect();
    else this.scheduleRejoin('session_check_on_resume');
  }

  /** The connection is there, but the service knows nothing of this person's sound. */
  rejoinAfterMediaLoss(): void {
    const { state, session } = this;
    if (Date.now() - this.lastMediaLossRejoinAt < 5 * seconds) return;
    this.lastMediaLossRejoinAt = Date.now();
    const { rejoinRoom: room, displayName: name } = state;
    if (!room || !name) return;
    state.forgetCurrentRoom();
    session.answer.abandon();
    session.media.closeChannelMediaState(false);
    if (state.isConnected) void session.joining.joinRoom(room, name);
    else this.sessionIsMissing('media_loss_without_socket', true);
  }

  /** An admission is good for one channel. Another channel needs another one, and a connection made with it. */
  async rebuildAfterAdmissionMismatch(askedRoom: string | null, askedName?: string): Promise<void> {
    const { state, session } = this;
    const { recovery } = this;
    const room = askedRoom?.trim() || state.rejoinRoom;
    if (room) state.wantedRoom = room;
    if (askedName?.trim() && !state.isCallSession) {
      await session.store.setStringValue('display_name', askedName.trim());
    }
    await session.admission.clearRtcAdmission();
    if (recovery !== this.recovery) return;
    this.dropEverything();
    this.sessionIsMissing('channel_permit_mismatch', true);
  }

  /** `ptt-error`: the service can't do what it was asked for. */
  serviceRefused(payload: unknown): void {
    VoiceTrace.event('service.refused', { answer: LogRedaction.redact(textForm(payload)) });
    const refusal = readObject(payload);
    if (!refusal) return;
    const code = readText(refusal.code);
    if (code === 'channel_mismatch' || refusal.admission_required === true) {
      const room = textForm(refusal.asked_room ?? refusal.askedRoom);
      void quietly(() => this.rebuildAfterAdmissionMismatch(room));
    } else if (refusal.rejoin_required === true && code === 'no_stream') {
      void this.session.microphone.produceAudio();
      void this.session.sync.syncChannelState('no_stream');
    } else if (refusal.rejoin_required === true) {
      this.rejoinAfterMediaLoss();
    }
  }

  private async rejoin(why: string): Promise<void> {
    const { state, session } = this;
    this.rejoinTimer = undefined;
    if (!state.hasActiveJoinSession) return;
    if (session.lifecycle.isProgressing) {
      VoiceTrace.event('rejoin.waited_for_join', { why });
      return this.scheduleRejoin(why);
    }
    // The next attempt stands ready before this one begins; nothing that goes wrong here can end them.
    this.scheduleRejoin(why);
    const { recovery } = this;
    try {
      await session.connection.connect();
      if (recovery === this.recovery) await this.resyncAfterReconnect();
    } catch (error) {
      const code = error instanceof AccountRepositoryException ? error.code.trim().toLowerCase() : '';
      if (recovery === this.recovery && refusalsForGood.has(code)) this.giveUp(why, code);
    }
  }

  private giveUp(why: string, code: string): void {
    this.cancelRejoin();
    VoiceTrace.event('rejoin.refused', { why, code });
    if (this.onRejoinRefused) this.onRejoinRefused(code);
    else this.session.joining.leaveChannel();
  }

  private lookAfterTheSession(): void {
    const { state, session } = this;
    if (!state.hasActiveJoinSession) {
      this.stopRecoveryWatchdog();
    } else if (session.lifecycle.isProgressing) {
      // Its own steps look after it.
    } else if (state.isConnected && state.currentRoom) {
      this.missingSince = null;
      this.startOver();
      session.watches.repairWhateverIsMissing();
    } else {
      this.missSession();
      if (this.rejoinTimer === undefined) this.scheduleRejoin('watchdog_no_session');
      else if (Date.now() - (this.missingSince ?? 0) >= 60 * seconds) this.rebuildSessionFromScratch();
    }
  }

  /** A new admission, a new connection, new sound: whatever stood in the way is gone. */
  rebuildSessionFromScratch(): void {
    const { currentRoom: room, socket } = this.state;
    VoiceTrace.event('session.rebuilt_from_scratch', { room, socket_id: socket?.id ?? null });
    this.missingSince = Date.now();
    this.dropEverything();
    void quietly(() => this.session.admission.clearRtcAdmission());
    this.session.guardrails.recordNetworkChanged();
    this.sessionIsMissing('session_rebuilt', true);
  }

  private dropEverything(): void {
    const { state, session } = this;
    state.forgetCurrentRoom();
    state.networkRecoveryInFlight = false;
    session.answer.abandon();
    session.connection.drop();
    session.media.closeChannelMediaState(true);
  }

  private missSession(): void {
    this.state.reconnecting = true;
    this.missingSince ??= Date.now();
    this.startRecoveryWatchdog();
  }

  private cancelRejoin(): void {
    clearTimeout(this.rejoinTimer);
    this.rejoinTimer = undefined;
  }

  private sessionNow(): SessionWholeness {
    const { state, session } = this;
    return {
      phase: session.lifecycle.phase,
      connected: state.isConnected,
      currentRoom: state.currentRoom,
      rejoinRoom: state.rejoinRoom,
      hasSendTransport: state.sendTransport !== null,
      hasReceiveTransport: state.recvTransport !== null,
      voiceAllowed: session.notices.allowsCustomerFeature('webrtcPtt'),
      producerLive: state.producer !== null && !state.producer.closed,
    };
  }
}

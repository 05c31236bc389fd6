import { delay, filter, type Subscription, take } from 'rxjs';
import { LogRedaction } from '../../host/LogRedaction.ts';
import { readObject, readText } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { SessionPart } from './SessionPart.ts';
import { SessionWholeness } from './SessionWholeness.ts';

const seconds = 1000;

/** Makes of a broken session a whole one again: with as little as will do, and with everything new if it must be. */
export class Rebuilding extends SessionPart {
  private lastMediaLossRejoinAt = -Infinity;
  private tellingAgain: Subscription | undefined;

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
    const { rejoinRoom: room, displayName: name } = state;
    if (!room || !name) return;
    state.forgetCurrentRoom();
    this.tellThemAgain();
    void session.joining.joinRoom(room, name);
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
    session.recovery.missSession();
    session.recovery.startOver();
    session.guardrails.recordNetworkChanged();
    if (state.isConnected) await this.resyncAfterReconnect();
    else session.recovery.scheduleRejoin('session_check_on_resume');
  }

  /** The connection is there, but the service knows nothing of this person's sound. */
  rejoinAfterMediaLoss(): void {
    const { state, session } = this;
    if (this.untilTheNextRejoin > 0) return;
    this.lastMediaLossRejoinAt = Date.now();
    const { rejoinRoom: room, displayName: name } = state;
    if (!room || !name) return;
    this.dropTheSound();
    if (state.isConnected) void session.joining.joinRoom(room, name);
    else session.recovery.sessionIsMissing('media_loss_without_socket', true);
  }

  /** Unlike what the service says of an earlier join, this is true of the latest, however new that is. */
  transportWasRefused(): void {
    const wait = this.untilTheNextRejoin;
    if (wait > 0) {
      this.dropTheSound();
      const isWanted = this.session.recovery.untilItEnds();
      setTimeout(() => isWanted() && this.rejoinAfterMediaLoss(), wait);
    } else this.rejoinAfterMediaLoss();
  }

  /** An admission is good for one channel. Another channel needs another one, and a connection made with it. */
  async rebuildAfterAdmissionMismatch(askedRoom: string | null, askedName?: string): Promise<void> {
    const { state, session } = this;
    const isWanted = session.recovery.untilItEnds();
    const room = askedRoom?.trim() || state.rejoinRoom;
    if (room) state.wantedRoom = room;
    const name = askedName?.trim();
    if (name && !state.isCallSession) void session.store.setStringValue('display_name', name);
    await session.admission.clearRtcAdmission();
    if (!isWanted()) return;
    this.dropEverything();
    // Not from the start: a server whose admissions never fit must not be asked every second.
    session.recovery.sessionIsMissing('channel_permit_mismatch');
  }

  /** `ptt-error`: the service can't do what it was asked for. */
  serviceRefused(payload: unknown): void {
    VoiceTrace.event('service.refused', { answer: LogRedaction.redact(textForm(payload)) });
    const refusal = readObject(payload);
    // It may come late: nobody is brought back to a channel that they have left.
    if (!refusal || !this.state.hasActiveJoinSession) return;
    const code = readText(refusal.code);
    if (code === 'channel_mismatch' || refusal.admission_required === true) {
      const room = textForm(refusal.asked_room ?? refusal.askedRoom);
      void this.rebuildAfterAdmissionMismatch(room);
    } else if (refusal.rejoin_required === true && code === 'no_stream') {
      const { microphone, sync } = this.session;
      // The one that there is here leads nowhere.
      if (microphone.producerIsLive) microphone.dropCapture();
      void microphone.produceAudio();
      void sync.syncChannelState('no_stream');
    } else if (refusal.rejoin_required === true) {
      this.rejoinAfterMediaLoss();
    } else if (code === 'service_unavailable' && this.session.lifecycle.phase === 'admissionPending') {
      // The answer to the join won't come, so the next attempt need not wait for it.
      this.session.lifecycle.move('failed', 'service', code);
      this.session.recovery.sessionIsMissing('join_failed');
    }
  }

  /** A new admission, a new connection, new sound: whatever stood in the way is gone. */
  rebuildSessionFromScratch(): void {
    const { state, session } = this;
    const { currentRoom: room, socket } = state;
    VoiceTrace.event('session.rebuilt_from_scratch', { room, socket_id: socket?.id ?? null });
    this.dropEverything();
    void session.admission.clearRtcAdmission();
    session.guardrails.recordNetworkChanged();
    session.recovery.sessionIsMissing('session_rebuilt', true);
  }

  /** The others only know what they heard over this connection. */
  private tellThemAgain(): void {
    const { events, recovery, roster } = this.session;
    this.tellingAgain?.unsubscribe();
    this.tellingAgain = events.joinedRoom
      .pipe(take(1), filter(recovery.untilItEnds()), delay(2 * seconds))
      .subscribe(() => roster.announceMyself());
  }

  /** In milliseconds. A clock that is set back doesn't count. */
  private get untilTheNextRejoin(): number {
    return 5 * seconds - Math.abs(Date.now() - this.lastMediaLossRejoinAt);
  }

  private dropTheSound(): void {
    const { state, session } = this;
    state.forgetCurrentRoom();
    session.answer.abandon();
    session.media.closeChannelMediaState(false);
    session.recovery.soundIsLost('media_closed');
  }

  private dropEverything(): void {
    const { state, session } = this;
    state.forgetCurrentRoom();
    state.networkRecoveryInFlight = false;
    session.answer.abandon();
    session.connection.drop();
    session.media.closeChannelMediaState(true);
    session.recovery.soundIsLost('media_closed');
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

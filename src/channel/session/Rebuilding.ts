import { delay, filter, type Subscription, take } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { LogRedaction } from '../../host/LogRedaction.ts';
import { readObject, readText } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { SessionWholeness } from './SessionWholeness.ts';
import { StayPart } from './StayPart.ts';

const seconds = 1000;

/** Makes of a broken session a whole one again: with as little as will do, and with everything new if it must be. */
export class Rebuilding extends StayPart {
  private lastMediaLossRejoinAt = -Infinity;
  private tellingAgain: Subscription | undefined;

  /** There is a connection again. Only what was lost is made anew. */
  async resyncAfterReconnect(): Promise<void> {
    const { line, state, stay, session } = this;
    if (stay.lifecycle.isProgressing) return VoiceTrace.event('resync.waited_for_join');
    const now = this.sessionNow();
    const { phase } = now;
    const lost = SessionWholeness.whatWasLost(now);
    if (SessionWholeness.lostNothing(now)) {
      return VoiceTrace.event('resync.nothing_was_lost', { room: state.currentRoom, phase, lost });
    }
    VoiceTrace.event('resync.rebuilding', { lost, phase });
    const { wantedRoom: room } = state;
    if (!room) return;
    state.currentRoom = null;
    this.tellThemAgain();
    void session.joining.joinRoom(room, line.displayName);
  }

  /** The person looks at the app again, perhaps after hours. */
  async ensureChannelSession(): Promise<void> {
    const { line, state, stay, session } = this;
    if (!state.isWanted) return;
    if (line.isConnected && state.currentRoom && state.sendTransport) {
      await stay.sync.syncChannelState('resumed');
      stay.sync.startChannelSync();
      return;
    }
    stay.recovery.missSession();
    stay.recovery.startOver();
    session.guardrails.recordNetworkChanged();
    if (line.isConnected) await this.resyncAfterReconnect();
    else stay.recovery.scheduleRejoin('session_check_on_resume');
  }

  /** The connection is there, but the service knows nothing of this person's sound. */
  rejoinAfterMediaLoss(): void {
    const { line, state, stay, session } = this;
    if (this.untilTheNextRejoin > 0) return;
    this.lastMediaLossRejoinAt = Date.now();
    const { wantedRoom: room } = state;
    if (!room) return;
    this.dropTheSound();
    if (line.isConnected) void session.joining.joinRoom(room, line.displayName);
    else stay.recovery.sessionIsMissing('media_loss_without_socket', true);
  }

  /** Unlike what the service says of an earlier join, this is true of the latest, however new that is. */
  transportWasRefused(): void {
    const wait = this.untilTheNextRejoin;
    if (wait > 0) {
      this.dropTheSound();
      const isWanted = this.stay.recovery.untilItEnds();
      setTimeout(() => isWanted() && this.rejoinAfterMediaLoss(), wait);
    } else this.rejoinAfterMediaLoss();
  }

  /** An admission is good for one channel. Another channel needs another one, and a connection made with it. */
  async rebuildAfterAdmissionMismatch(): Promise<void> {
    const { stay, session } = this;
    const isWanted = stay.recovery.untilItEnds();
    await session.admission.clearRtcAdmission();
    if (!isWanted()) return;
    this.dropEverything();
    // Not from the start: a server whose admissions never fit must not be asked every second.
    stay.recovery.sessionIsMissing('channel_permit_mismatch');
  }

  /** `ptt-error`: the service can't do what it was asked for. */
  serviceRefused(payload: unknown): void {
    VoiceTrace.event('service.refused', { answer: LogRedaction.redact(textForm(payload)) });
    const refusal = readObject(payload);
    if (!refusal) return;
    const code = readText(refusal.code);
    if (code === 'channel_mismatch' || refusal.admission_required === true) {
      void this.rebuildAfterAdmissionMismatch();
    } else if (refusal.rejoin_required === true && code === 'no_stream') {
      const { microphone, sync } = this.stay;
      // The one that there is here leads nowhere.
      if (microphone.producerIsLive) microphone.dropCapture();
      void microphone.produceAudio();
      void sync.syncChannelState('no_stream');
    } else if (refusal.rejoin_required === true) {
      this.rejoinAfterMediaLoss();
    } else if (code === 'service_unavailable' && this.stay.lifecycle.phase === 'admissionPending') {
      // The answer to the join won't come, so the next attempt need not wait for it.
      this.stay.lifecycle.move('failed', 'service', code);
      this.stay.recovery.sessionIsMissing('join_failed');
    }
  }

  /** A new admission, a new connection, new sound: whatever stood in the way is gone. */
  rebuildSessionFromScratch(): void {
    const { stay, session } = this;
    const { currentRoom: room } = this.state;
    VoiceTrace.event('session.rebuilt_from_scratch', { room, socket_id: this.line.socket?.id ?? null });
    this.dropEverything();
    void session.admission.clearRtcAdmission();
    session.guardrails.recordNetworkChanged();
    stay.recovery.sessionIsMissing('session_rebuilt', true);
  }

  /** The others only know what they heard over this connection. */
  private tellThemAgain(): void {
    const { events, recovery, roster } = this.stay;
    this.tellingAgain?.unsubscribe();
    this.tellingAgain = events.joinedRoom
      .pipe(take(1), filter(recovery.untilItEnds()), delay(2 * seconds))
      .subscribe(() => roster.announceMyself());
    this.stay.add(this.tellingAgain);
  }

  /** In milliseconds. */
  private get untilTheNextRejoin(): number {
    return 5 * seconds - ago(this.lastMediaLossRejoinAt);
  }

  private dropTheSound(): void {
    const { stay } = this;
    stay.breakOff({ keepsMicrophone: true });
    stay.recovery.soundIsLost('media_closed');
  }

  private dropEverything(): void {
    const { stay, session } = this;
    session.connection.drop();
    stay.breakOff();
    stay.recovery.soundIsLost('media_closed');
  }

  private sessionNow(): SessionWholeness {
    const { line, state, stay, session } = this;
    return {
      phase: stay.lifecycle.phase,
      connected: line.isConnected,
      currentRoom: state.currentRoom,
      wantedRoom: state.wantedRoom,
      hasSendTransport: state.sendTransport !== null,
      hasReceiveTransport: state.recvTransport !== null,
      voiceAllowed: session.notices.allowsCustomerFeature('webrtcPtt'),
      producerLive: state.producer !== null && !state.producer.closed,
    };
  }
}

import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { ago } from '../../host/ago.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { OwnSos } from '../sos/OwnSos.ts';
import type { ChannelStay } from './ChannelStay.ts';
import { StayPart } from './StayPart.ts';

const seconds = 1000;
/** A network often changes several times in a row. */
const aMoment = 100;

/** Between one attempt and the next. The last one repeats for as long as it takes. */
const rejoinDelays = [1, 2, 4, 8, 15, 30];
/** For whoever calls for help. */
const longestForHelp = 8 * seconds;

/** A channel comes back by itself, whatever took it away, until the person leaves or is refused for good. */
export class Recovery extends StayPart {
  /** From the loss of the channel's sound until a join has succeeded. */
  isSoundLost = false;

  /** In a moment, since there is another network. */
  isAboutToRejoin = false;
  private rejoinTimer: ReturnType<typeof setTimeout> | undefined;
  private rejoinAttempt = 0;
  /** Since when the session is missing. */
  private missingSince: number | null = null;
  private watchdog: ReturnType<typeof setInterval> | undefined;
  private recoveries = 0;

  constructor(stay: ChannelStay) {
    super(stay);
    stay.add(() => {
      this.cancelRejoin();
      this.stopRecoveryWatchdog();
    });
  }

  /** The session broke off, and is to be made again. */
  get isUnderWay(): boolean {
    return this.missingSince !== null;
  }

  scheduleRejoin(why: string): void {
    this.cancelRejoin();
    const { isWanted: has_session } = this.state;
    VoiceTrace.event('rejoin.scheduled', { why, attempt: this.rejoinAttempt, has_session });
    if (!has_session) return;
    const delay = (rejoinDelays[this.rejoinAttempt] ?? rejoinDelays.at(-1) ?? 0) * seconds;
    this.rejoinAttempt += 1;
    const usual = Math.max(delay, this.session.guardrails.reconnectDecision().delay);
    const callsForHelp = OwnSos.isUnderWay(this.session.events.ownSos.value);
    // A slow service lets nobody in within that: after some attempts without an answer, each gets its usual time.
    const isSlow = this.session.connection.isUnanswered && this.rejoinAttempt >= rejoinDelays.length;
    const wait = callsForHelp && !isSlow ? Math.min(usual, longestForHelp) : usual;
    this.rejoinTimer = setTimeout(() => void this.rejoin(why), wait);
  }

  /** There is another network by now. Should it not carry anything yet, the next attempt comes as usual. */
  rejoinSoon(why: string): void {
    this.cancelRejoin();
    this.startOver();
    this.isAboutToRejoin = true;
    this.rejoinTimer = setTimeout(() => void this.rejoin(why), aMoment);
  }

  /** There is a session again. */
  rejoinSucceeded(): void {
    this.cancelRejoin();
    this.recoveries += 1;
    this.isSoundLost = false;
    this.rejoinAttempt = 0;
    this.missingSince = null;
    this.session.guardrails.recordReconnectSucceeded();
  }

  /** The returned function says false once the session stands again, or is wanted no more. */
  untilItEnds(): () => boolean {
    const { recoveries } = this;
    return () => recoveries === this.recoveries && this.state.isWanted;
  }

  /** Whatever kept the session away may be over: the next attempts come quickly again. */
  startOver(): void {
    this.rejoinAttempt = 0;
  }

  /** From now on it is checked every ten seconds whether the session still stands. */
  startRecoveryWatchdog(): void {
    this.watchdog ??= setInterval(() => this.lookAfterTheSession(), 10 * seconds);
  }

  stopRecoveryWatchdog(): void {
    clearInterval(this.watchdog);
    this.watchdog = undefined;
    this.missingSince = null;
  }

  /** It should be there and isn't. From now on it is looked after. */
  missSession(): void {
    this.missingSince ??= Date.now();
    this.startRecoveryWatchdog();
  }

  sessionIsMissing(why: string, startOver = false): void {
    this.missSession();
    if (startOver) this.startOver();
    this.scheduleRejoin(why);
  }

  /** Nobody is heard on the channel any more, though the connection may stand. The person must know at once. */
  soundIsLost(why: string): void {
    const { line, state, stay } = this;
    if (this.isSoundLost || !state.isWanted) return;
    this.isSoundLost = true;
    stay.floor.emitFloorState(PttFloorControlState.reconnecting(line.displayName, why, state.wantedRoom));
    stay.events.soundLost.next();
  }

  /** The connection broke, and was not closed from here. */
  handleUnexpectedDisconnect(reasonCode = 'socket_disconnected'): void {
    const { line, state, stay, session } = this;
    const { isWanted: has_session, currentRoom: room } = state;
    VoiceTrace.event('signaling.dropped', { why: reasonCode, has_session, room });
    if (!has_session) return;
    stay.lifecycle.move('recovering', 'signaling', reasonCode);
    stay.microphone.stopRecord();
    stay.breakOff();
    const floor = PttFloorControlState.reconnecting(line.displayName, reasonCode, line.roomName);
    stay.floor.emitFloorState(floor);
    session.guardrails.recordDisconnect();
    session.notices.emitGuardrailNotice(reasonCode, 'The connection is poor. Corvane is still trying.', {
      aboutConnection: true,
    });
    session.events.disconnected.next();
    this.sessionIsMissing(reasonCode);
  }

  private async rejoin(why: string): Promise<void> {
    const { line, state, stay, session } = this;
    this.cancelRejoin();
    if (!state.isWanted) return;
    if (stay.lifecycle.isProgressing) {
      VoiceTrace.event('rejoin.waited_for_join', { why });
      return this.scheduleRejoin(why);
    }
    // The next attempt stands ready before this one begins; nothing that goes wrong here can end them.
    this.scheduleRejoin(why);
    const isWanted = this.untilItEnds();
    try {
      await session.connection.connect();
      if (isWanted() && line.isConnected) await stay.rebuilding.resyncAfterReconnect();
    } catch (error) {
      if (!(error instanceof AccountRepositoryException) || !isWanted()) return;
      const { about, holds } = error.means;
      // A call's admission was handed in, and only its owner can get another.
      const needsItsOwner = line.isCallSession && about === 'theAdmission';
      if (holds === 'forGood' || needsItsOwner) this.giveUp(why, error);
      // A manager may open it again, but nobody in distress waits for that where another one takes them.
      else if (session.sos.isOn && about === 'theChannel') session.owner.onSosKeptOut?.();
    }
  }

  private giveUp(why: string, refusal: AccountRepositoryException): void {
    this.cancelRejoin();
    this.stopRecoveryWatchdog();
    VoiceTrace.event('rejoin.refused', { why, code: refusal.code });
    const { onRejoinRefused } = this.session.owner;
    if (onRejoinRefused) onRejoinRefused(refusal);
    else this.session.joining.leaveChannel();
  }

  private lookAfterTheSession(): void {
    const { line, state, stay } = this;
    if (!state.isWanted) {
      this.stopRecoveryWatchdog();
    } else if (stay.lifecycle.isProgressing) {
      // Its own steps look after it.
    } else if (line.isConnected && state.currentRoom) {
      this.missingSince = null;
      this.startOver();
      stay.watches.repairWhateverIsMissing();
    } else {
      this.missSession();
      if (this.rejoinTimer === undefined) this.scheduleRejoin('watchdog_no_session');
      else if (ago(this.missingSince ?? 0) >= 60 * seconds) {
        this.missingSince = null;
        stay.rebuilding.rebuildSessionFromScratch();
      }
    }
  }

  private cancelRejoin(): void {
    clearTimeout(this.rejoinTimer);
    this.rejoinTimer = undefined;
    this.isAboutToRejoin = false;
  }
}

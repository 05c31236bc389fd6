import { BehaviorSubject, interval, Subscription } from 'rxjs';
import ReasonIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import type { CustomerCallService } from '../CustomerCallService.ts';
import { CallNotifications } from '../notices/CallNotifications.ts';
import { RingtoneController } from '../notices/RingtoneController.ts';
import { OneVoicePath } from '../OneVoicePath.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallState } from '../records/CallState.ts';
import { CallVoiceSession } from '../voice/CallVoiceSession.ts';

export interface CallFlowState {
  readonly call: CallState;
  /** What the person has said to the ring. The server may not know of it yet. */
  readonly reply: 'answered' | 'declined' | null;
  /** Several polls in a row have brought nothing. */
  readonly isOutOfTouch: boolean;
}

export interface CallFlowServices {
  readonly calls: Pick<CustomerCallService, 'state' | 'answer' | 'reject' | 'end'>;
  mayLeaveTheChannel(channel: string): Promise<boolean>;
  /** Takes the page away. */
  close(): void;
}

const pollsEvery = { ringing: 700, answered: 2000 };
/** A browser has few connections to a server, and on a dead line the answer must not wait behind polls. */
const mostPollsAtOnce = 4;
const missesThatAreTrouble = 3;
const endIsShownFor = 900;
/** No call rings longer, so an answer that arrives later finds nobody. */
const ringsAtMost = 60_000;

const guard = ActiveCallGuard.instance;
const ongoing = OngoingCall.instance;
const voice = CallVoiceSession.instance;
const oneVoice = OneVoicePath.instance;
const ringtone = RingtoneController.instance;

/** One call from its first ring to its end, for as long as its page is open. */
export class CallFlow {
  readonly state: BehaviorSubject<CallFlowState>;
  /** This is the side that is rung. */
  readonly incoming: boolean;
  readonly callId: string;

  private readonly services: CallFlowServices;
  /** Closed when the call has ended or its page has gone. Nothing is begun after that. */
  private readonly following = new Subscription();
  private polling = Subscription.EMPTY;
  private closing: ReturnType<typeof setTimeout> | undefined;
  private pollsUnderWay = 0;
  private misses = 0;
  /** Whether they leave their channel for the call. */
  private isAsked = false;
  private isUp = false;
  private hasSoundedConnected = false;
  private isFinished = false;

  constructor(call: CallState, incoming: boolean, services: CallFlowServices) {
    this.state = new BehaviorSubject<CallFlowState>({ call, reply: null, isOutOfTouch: false });
    this.incoming = incoming;
    this.callId = call.callId;
    this.services = services;
  }

  get reply(): CallFlowState['reply'] {
    return this.state.value.reply;
  }

  /** It must not ring again, whatever the server still says. */
  get isDealtWith(): boolean {
    return this.reply !== null || this.isFinished;
  }

  get isGone(): boolean {
    return this.following.closed;
  }

  /** A call that is not answered yet can't be left behind. */
  get mayBeLeft(): boolean {
    return CallState.isAnswered(this.call) || CallState.isOver(this.call);
  }

  private get call(): CallState {
    return this.state.value.call;
  }

  start(): void {
    const { call, callId } = this;
    if (CallState.isOver(call)) {
      this.finish();
      return;
    }
    // By the bar, the phone's notice, or because the voice never came back.
    this.following.add(ongoing.endings.subscribe((ended) => ended === callId && this.finish()));
    if (CallState.isAnswered(call)) {
      guard.connected(callId);
      if (CallState.waitingForTheFirst(call)) void this.ringBack();
      else this.hasSoundedConnected = true;
      if (CallState.anybodyIsOn(call) || ongoing.callId === callId) this.begin();
    } else {
      guard.ringing(callId);
      if (!this.incoming) void this.ringBack();
      if (!oneVoice.isOnAChannel) void voice.prepare(call.rtcRoom);
    }
    // A window that is closed must not leave the other's phone ringing.
    if (!this.incoming && !this.isUp)
      this.following.add(appLifecycle.subscribe((state) => state === 'detached' && void this.hangUp()));
    this.poll();
  }

  /** On a dead line it is told again and again. Whatever hears of it first, the reply or a poll, begins the call. */
  async answer(): Promise<void> {
    if (this.isAsked || this.isDealtWith || this.isGone) return;
    this.isAsked = true;
    const mayLeave = !oneVoice.isOnAChannel || (await this.services.mayLeaveTheChannel(oneVoice.channelName));
    this.isAsked = false;
    if (this.isGone || !mayLeave) return;

    this.change({ reply: 'answered' });
    ringtone.stop('answered');
    void CallNotifications.instance.takeDownAnyRing();
    await oneVoice.takeTheVoiceForACall();
    if (this.isGone) {
      // The server has heard nothing yet, so it may ring again.
      if (this.reply === 'answered') this.change({ reply: null });
      return;
    }
    const handOver = LockSafeSurfaces.handOver();
    const givesUpAt = Date.now() + ringsAtMost;
    const isWanted = () => !this.isGone && !this.isUp && Date.now() < givesUpAt;
    const answered = await this.services.calls.answer(this.callId, isWanted);
    handOver.done();
    if (!this.isGone) return this.answerCameBack(answered);
    // The caller would sit in a call with nobody, also where only the server's reply got lost.
    const isAbandoned = (!answered || CallState.isAnswered(answered)) && ongoing.callId !== this.callId;
    if (isAbandoned && this.reply === 'answered') await this.services.calls.end(this.callId);
  }

  /** The phone falls silent at once, however long the server takes. */
  async reject(reason = ''): Promise<void> {
    if (this.isUp || this.isGone) return;
    const mayBeUp = this.reply === 'answered';
    this.change({ reply: 'declined' });
    ringtone.stop('declined');
    this.finish();
    const call = await this.services.calls.reject(this.callId, reason);
    // The answer may have got there first.
    if (mayBeUp && !(call && CallState.isOver(call))) await this.services.calls.end(this.callId);
  }

  /** The microphone closes at once, however long the server takes. */
  async hangUp(): Promise<void> {
    if (this.isGone) return;
    this.finish();
    await this.services.calls.end(this.callId);
  }

  /** The server names it no more. An answer that is on its way finds out by itself what has become of the call. */
  ringIsOver(): void {
    if (!this.isGone && this.reply === null && CallState.isRinging(this.call)) this.finish();
  }

  toggleMute(): void {
    if (!this.isGone) ongoing.setMuted(!ongoing.muted.value);
  }

  /** The page has gone. An answered call goes on without it. */
  dispose(): void {
    clearTimeout(this.closing);
    if (this.isGone) return;
    if (CallState.isAnswered(this.call) && guard.callId === this.callId) this.leaveItGoing();
    else if (!this.incoming) void this.services.calls.end(this.callId);
    this.following.unsubscribe();
    if (ongoing.callId === null && guard.callId === this.callId) void ongoing.ended(this.callId);
    ringtone.stopIfItIsFor(this.callId, 'theScreenWentAway');
    AudioPlayerHelper.stopCallRingback();
  }

  /** A group call that nobody has joined yet needs its bar too: its microphone is open. */
  private leaveItGoing(): void {
    if (this.isUp) return;
    ongoing.began(this.call);
    void voice.start(this.call.rtcRoom);
  }

  private answerCameBack(answered: CallState | null): void {
    if (this.isUp) return;
    // Where only the reply was lost, a poll may have told already.
    const call = answered ?? this.call;
    if (CallState.isAnswered(call)) {
      this.change({ call });
      this.begin();
      return;
    }
    if (answered) {
      this.finish();
      return;
    }
    AppNotifications.instance.warning(t('call.notAnswered'), {
      dedupeKey: 'answer-did-not-land',
      whenLocked: true,
    });
    // The caller still waits: it rings again as soon as the server can be asked.
    this.change({ reply: null });
    this.services.close();
  }

  /** Rounds overlap, so that one slow reply doesn't keep the caller waiting. */
  private poll(): void {
    this.polling.unsubscribe();
    const every = CallState.isAnswered(this.call) && !this.incoming ? 'answered' : 'ringing';
    this.polling = interval(pollsEvery[every]).subscribe(() => void this.refresh());
    this.following.add(this.polling);
  }

  private async refresh(): Promise<void> {
    if (this.pollsUnderWay === mostPollsAtOnce) return;
    this.pollsUnderWay += 1;
    const call = await this.services.calls.state(this.callId, voice.linkReading.value);
    this.pollsUnderWay -= 1;
    if (this.isGone) return;
    this.misses = call ? 0 : this.misses + 1;
    const isOutOfTouch = this.misses >= missesThatAreTrouble;
    if (isOutOfTouch !== this.state.value.isOutOfTouch) this.change({ isOutOfTouch });
    if (call) this.hear(call);
  }

  private hear(call: CallState): void {
    if (CallState.isOver(call)) {
      sayWhyTheySaidNo(call);
      this.change({ call });
      this.finish();
      return;
    }
    // An older reply that was overtaken.
    if (CallState.isRinging(call) && CallState.isAnswered(this.call)) return;
    if (CallState.isAnswered(call) && this.incoming && this.reply !== 'answered') {
      // On another device. No microphone opens where nobody has answered.
      if (!call.participants.some(({ isSelf, state }) => isSelf && state === 'ringing')) this.finish();
      return;
    }
    this.change({ call });
    if (CallState.isAnswered(call)) this.carryOn(call);
  }

  private carryOn(call: CallState): void {
    if (!this.isUp && CallState.anybodyIsOn(call)) {
      this.begin();
      this.poll();
    } else if (voice.room === null) void this.startTheVoice();
    ongoing.heard(call);
    if (CallState.waitingForTheFirst(call) || this.hasSoundedConnected) return;
    this.hasSoundedConnected = true;
    AudioPlayerHelper.playCallConnected();
  }

  private begin(): void {
    this.isUp = true;
    AudioPlayerHelper.stopCallRingback();
    ongoing.began(this.call);
    void this.startTheVoice();
  }

  private async startTheVoice(): Promise<void> {
    // As a rule the channel was left before.
    await oneVoice.takeTheVoiceForACall();
    if (!this.isFinished && guard.callId === this.callId) await voice.start(this.call.rtcRoom);
  }

  private async ringBack(): Promise<void> {
    await voice.takeTheAudioForRingback();
    if (!this.isGone && !this.isUp && !this.hasSoundedConnected) AudioPlayerHelper.playCallRingback();
  }

  private finish(): void {
    if (this.isFinished) return;
    this.isFinished = true;
    this.following.unsubscribe();
    const { call, callId } = this;
    this.change({ call: CallState.isOver(call) ? call : { ...call, status: 'ended' } });
    this.closing = setTimeout(this.services.close, endIsShownFor);
    // The voice and the ring may be the next call's already.
    if (guard.callId !== null && guard.callId !== callId) return;
    ringtone.stopIfItIsFor(callId, 'theCallIsOver');
    void CallNotifications.instance.takeDownAnyRing();
    // From here on, another call that has waited rings.
    void ongoing.ended(callId);
    AudioPlayerHelper.stopCallRingback();
    AudioPlayerHelper.playCallEnded();
  }

  private change(change: Partial<CallFlowState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

function sayWhyTheySaidNo({ outgoing, peerName, declineReason }: CallState): void {
  if (!outgoing || !declineReason.trim()) return;
  AppNotifications.instance.show(`${peerName}: ${declineReason.trim()}`, {
    icon: ReasonIcon,
    dedupeKey: 'why-they-said-no',
    duration: 8000,
  });
}

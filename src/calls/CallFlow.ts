import { BehaviorSubject, delay, interval, merge, Subscription } from 'rxjs';
import ReasonIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { Unfinished } from '../account/visit/Unfinished.ts';
import { ago } from '../host/ago.ts';
import { somebodyLooks } from '../host/somebodyLooks.ts';
import { quietly } from '../network/quietly.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { LockSafeSurfaces } from '../ui/pages/LockSafeSurfaces.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { ringsAtMost } from '../ui/sounds/ringsAtMost.ts';
import { fillIn, t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { type CallStart, CustomerCallService, nobodyKnows } from './CustomerCallService.ts';
import { type CallEvent, type CallStage, isAtItsEnd, nextCallStage } from './callSteps.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { CallState } from './records/CallState.ts';
import { callTitle } from './screen/callInWords.ts';
import { callQuestions } from './screen/callQuestions.tsx';
import { CallVoiceSession } from './voice/CallVoiceSession.ts';
import { nothingToDo, whatToDoAboutTheVoice } from './voice/whatToDoAboutTheVoice.ts';

export interface CallFlowState {
  readonly call: CallState;
  readonly stage: CallStage;
  /** Several polls in a row have brought nothing. */
  readonly isOutOfTouch: boolean;
}

const pollsEvery = { ringing: 700, up: 2000 };
/** Whoever hangs up is out of the room a little before the server hears of it, and would pass for reconnecting. */
const theirEndTakes = 500;
/** A browser has few connections to a server, and on a dead line the answer must not wait behind polls. */
const mostPollsAtOnce = 4;
const missesThatAreTrouble = 3;
/** The server is told of an end until it hears it, but nobody has to wait for that. */
const serverIsWaitedFor = 5000;

const ongoing = OngoingCall.instance;
const voice = CallVoiceSession.instance;
const oneVoice = OneVoicePath.instance;

/**
 * One call, from its ring or its press to its one end. `callSteps` says what becomes of it; page, bar and notice
 * only show it.
 */
export class CallFlow {
  readonly state: BehaviorSubject<CallFlowState>;
  /** This is the side that is rung. */
  readonly incoming: boolean;
  /** Empty until the server has named it. */
  callId: string;
  /** Its page was open at some time. */
  wasAttended = false;
  /** They were on it, have turned it down or saw it end, so they have not missed it. */
  isKnownToThem = false;
  /** For all that the server knows, they may be on it with this device. */
  mayBeOnIt: boolean;
  /** They want to answer, and are asked whether they leave their channel for it. */
  readonly isAsked = new BehaviorSubject(false);

  private readonly visit = AccountVisit.current.value;
  private readonly calls = new CustomerCallService({ visit: this.visit });
  private readonly id = crypto.randomUUID();
  /** The server's answer to a call of their own. */
  private placing: Promise<CallStart> | null = null;
  private polling = Subscription.EMPTY;
  private pollsUnderWay = 0;
  private misses = 0;
  private hasSoundedConnected = false;
  private startedAt: number | null = null;
  private lastCheck = nothingToDo;

  /** From here on it has the phone. One that the server has not named yet is then to be placed. */
  static begin(call: CallState, { incoming }: { incoming: boolean }): CallFlow {
    const flow = new CallFlow(call, incoming);
    ongoing.take(flow);
    if (flow.stage !== 'placing') flow.start();
    return flow;
  }

  private constructor(call: CallState, incoming: boolean) {
    const stage = incoming ? 'ringing' : call.callId ? 'calling' : 'placing';
    this.state = new BehaviorSubject<CallFlowState>({ call, stage, isOutOfTouch: false });
    this.incoming = incoming;
    this.mayBeOnIt = !incoming;
    this.callId = call.callId;
    if (!incoming) this.keep();
  }

  get call(): CallState {
    return this.state.value.call;
  }

  get stage(): CallStage {
    return this.state.value.stage;
  }

  get isUp(): boolean {
    return this.stage === 'up';
  }

  get isOver(): boolean {
    return isAtItsEnd(this.stage);
  }

  /** Since somebody else is on it, in milliseconds. */
  get elapsed(): number {
    return this.startedAt === null ? 0 : ago(this.startedAt);
  }

  /** A call that is not answered yet can't be left behind. */
  get mayBeLeft(): boolean {
    return this.isUp || this.isOver;
  }

  /** Whatever happens to it comes here. It ends at once; the promise is for the server and the phone's sound. */
  async step(event: CallEvent, reason = ''): Promise<void> {
    const stage = nextCallStage(this.stage, event);
    if (!stage) return;
    const isEnd = isAtItsEnd(stage);
    const { isUp: wasUp, stage: before } = this;
    this.isKnownToThem ||= stage === 'up' || stage === 'declined';
    if (isEnd) this.isKnownToThem ||= this.wasAttended && somebodyLooks();
    this.change({ stage });
    if (this.isUp || wasUp) this.keep();
    if (stage === 'answering' || before === 'answering') this.keepTheAnswer();
    ongoing.show(this);
    if (stage === 'up') this.begin();
    if (!isEnd) return;
    if (CallState.isOver(this.call)) this.isSettled();
    const told = CallState.isOver(this.call) || quietly(() => this.tellTheServer(reason), serverIsWaitedFor);
    await Promise.all([this.end(), told]);
  }

  /** The phone keeps the app awake for it by now, so they can leave their channel. */
  place(start: (calls: CustomerCallService) => Promise<CallStart>): Promise<CallStart> {
    const answer = async () => {
      await oneVoice.takeTheVoiceForACall({ placed: true });
      const placed = await start(this.calls);
      if (placed.call) this.isPlaced(placed.call);
      return placed;
    };
    this.placing = answer();
    return this.placing;
  }

  /** On a dead line it is told again and again. Whatever hears of it first, the reply or a poll, begins the call. */
  async answer(): Promise<void> {
    if (this.isAsked.value || this.stage !== 'ringing') return;
    this.isAsked.next(true);
    const mayLeave = !oneVoice.isOnAChannel || (await callQuestions.leaveToAnswer(oneVoice.channelName));
    if (mayLeave) void this.step('answer');
    this.isAsked.next(false);
    const isWanted = () => this.stage === 'answering';
    if (!isWanted()) return;
    await oneVoice.takeTheVoiceForACall();
    if (!isWanted()) return;
    const handOver = LockSafeSurfaces.handOver();
    const givesUpAt = performance.now() + ringsAtMost;
    const answered = await this.calls.answer(this.callId, {
      isWanted: () => isWanted() && performance.now() < givesUpAt,
      mayBeKnown: (may) => {
        this.mayBeOnIt = may;
      },
    });
    handOver.done();
    if (!isWanted()) return;
    if (!answered) {
      AppNotifications.instance.warning(t('call.notAnswered'), {
        dedupeKey: 'answer-did-not-land',
        whenLocked: true,
      });
      void this.step('makeWay');
      return;
    }
    this.hear(answered);
    // The caller had given up.
    if (isWanted()) void this.step('end');
  }

  /** Also turns it down. */
  hangUp(reason = ''): Promise<void> {
    return this.step('hangUp', reason);
  }

  toggleMute(): void {
    if (!this.isOver) ongoing.setMuted(!ongoing.muted.value);
  }

  /** Its page is there. One that rings beside something else leaves the line to that. */
  attend(): void {
    if (this.isOver) return;
    this.wasAttended = true;
    this.poll();
    if (!this.isUp && !oneVoice.isOnAChannel) void voice.prepare(this.call.rtcRoom);
  }

  /** Its page has gone. A ring and an answered call go on without it. */
  leave(): void {
    void this.step('pageGoes');
    if (this.isUp) this.poll();
  }

  /** Asks the server how the call stands. False when that can't be learnt. */
  async ask(): Promise<boolean> {
    // It is being asked already.
    if (this.stage === 'placing') return true;
    if (this.pollsUnderWay === mostPollsAtOnce) return false;
    this.pollsUnderWay += 1;
    const call = await this.calls.state(this.callId, voice.linkReading.value);
    this.pollsUnderWay -= 1;
    if (this.isOver) return true;
    this.misses = call ? 0 : this.misses + 1;
    const isOutOfTouch = this.misses >= missesThatAreTrouble;
    if (isOutOfTouch !== this.state.value.isOutOfTouch) this.change({ isOutOfTouch });
    if (call) this.hear(call);
    return call !== null;
  }

  /** The other side sits in no call with nobody. */
  isSettled(): void {
    if (!this.visit?.isOver) void Unfinished.of(this.visit).drop('unfinished_call', this.id);
  }

  /**
   * The phone may kill the page, and the next start then ends this call. One that still rings here rings anew, and the
   * server gives up a group's call by itself: by then they may be on either with another device.
   */
  private keep(): void {
    const { call, callId, isUp } = this;
    if (call.isGroup) return;
    const what = { callId, peerId: call.peerId, name: callTitle(call), isUp };
    void Unfinished.of(this.visit).keep('unfinished_call', this.id, what);
  }

  /** The next start sends it again: the caller may be on a call with nobody by then. */
  private keepTheAnswer(): void {
    if (this.visit?.isOver) return;
    const unfinished = Unfinished.of(this.visit);
    if (this.stage !== 'answering') void unfinished.drop('unfinished_answer', this.callId);
    else void unfinished.keep('unfinished_answer', this.callId, CallState.toJson(this.call));
  }

  private isPlaced(call: CallState): void {
    this.callId = call.callId;
    this.keep();
    if (this.isOver) return;
    this.change({ call });
    void this.step('placed');
    this.start();
    // Its page was there before.
    if (this.wasAttended) this.attend();
  }

  private start(): void {
    const { call } = this;
    const isOn = !this.incoming && CallState.isAnswered(call);
    this.hasSoundedConnected = isOn && !CallState.waitingForTheFirst(call);
    if (!this.incoming && !this.hasSoundedConnected) void this.ringBack();
    this.hear(call);
  }

  /** Rounds overlap, so that one slow reply doesn't keep the caller waiting. */
  private poll(): void {
    this.polling.unsubscribe();
    const isTime = interval(pollsEvery[this.isUp ? 'up' : 'ringing']);
    this.polling = merge(isTime, voice.somebodyLeft.pipe(delay(theirEndTakes))).subscribe(() => {
      void this.ask();
      ongoing.show(this);
      if (this.isUp) this.keepTheVoiceAlive();
    });
  }

  private hear(call: CallState): void {
    const isAnswered = CallState.isAnswered(call);
    // An older reply that was overtaken.
    if (this.isUp && CallState.isRinging(call)) return;
    this.change({ call });
    const isElsewhere = isAnswered && !this.mayBeOnIt;
    // Others are on a group's call already.
    if (isElsewhere && CallState.ringsForMe(call, prefs())) return;
    if (CallState.isOver(call)) {
      sayWhyTheySaidNo(call);
      void this.step('end');
    } else if (isAnswered) void this.step(isElsewhere ? 'takenElsewhere' : 'connected');
    if (this.isUp) this.hearThatTheyAreThere();
  }

  private hearThatTheyAreThere(): void {
    const { call } = this;
    if (CallState.anybodyIsOn(call)) this.startedAt ??= Date.now();
    if (this.hasSoundedConnected || CallState.waitingForTheFirst(call)) return;
    this.hasSoundedConnected = true;
    AudioPlayerHelper.stopCallRingback();
    AudioPlayerHelper.playCallConnected();
  }

  private begin(): void {
    void this.startTheVoice();
    // Whoever has answered it learns sooner that the caller has gone, for as long as they look at its page.
    if (!this.incoming) this.poll();
  }

  private async startTheVoice(): Promise<void> {
    // As a rule the channel was left before.
    await oneVoice.takeTheVoiceForACall();
    if (this.isUp) await voice.start(this.call.rtcRoom);
  }

  private keepTheVoiceAlive(): void {
    const { rtcRoom } = this.call;
    this.lastCheck = whatToDoAboutTheVoice(voice, this.lastCheck, performance.now());
    const { action, since } = this.lastCheck;
    if (action === 'endTheCall') {
      const { isGroup, peerName: name } = this.call;
      AppNotifications.instance.warning(t(isGroup ? 'call.groupBrokeOff' : 'call.brokeOff', { name }));
      void this.hangUp();
    } else if (action === 'rebuild') void voice.rebuild(rtcRoom);
    // It has never started.
    else if (voice.room === null && since === null) void this.startTheVoice();
  }

  private async ringBack(): Promise<void> {
    await voice.takeTheAudioForRingback();
    if (!this.isOver && !this.hasSoundedConnected) AudioPlayerHelper.playCallRingback();
  }

  private async end(): Promise<void> {
    this.polling.unsubscribe();
    AudioPlayerHelper.stopCallRingback();
    // Not over the next one, nor out of a pocket in which it only rang.
    const isHeard = this.wasAttended && ongoing.flow === this;
    const freed = ongoing.free(this);
    if (isHeard) AudioPlayerHelper.playCallEnded();
    await freed;
  }

  /** The other side must not sit in a call with nobody, also where the server has yet to name it. */
  private async tellTheServer(reason: string): Promise<void> {
    const placed = await this.placing;
    const { calls, callId } = this;
    // Where nobody knows whether it rings, it is looked for first.
    if (!callId) return placed?.error === nobodyKnows ? undefined : this.isSettled();
    const declined = this.stage === 'declined' ? await calls.reject(callId, reason) : null;
    // The answer may have got there first.
    if (this.mayBeOnIt && !(declined && CallState.isOver(declined))) await calls.end(callId);
    this.isSettled();
  }

  private change(change: Partial<CallFlowState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

function sayWhyTheySaidNo({ outgoing, peerName, declineReason }: CallState): void {
  const why = declineReason.trim();
  if (!outgoing || !why) return;
  AppNotifications.instance.show(fillIn('{peerName}: {why}', { peerName, why }), {
    icon: ReasonIcon,
    dedupeKey: 'why-they-said-no',
    duration: 8000,
  });
}

import { BehaviorSubject, Subject } from 'rxjs';
import { Counter } from '../Counter.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { callServiceChannel } from '../host/channels/callServiceChannel.ts';
import { VoicePlayback } from '../media/voice/playing/VoicePlayback.ts';
import { quietly } from '../network/quietly.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { CustomerCallService } from './CustomerCallService.ts';
import { callClockText } from './callClockText.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { CallState } from './records/CallState.ts';
import { CallVoiceSession } from './voice/CallVoiceSession.ts';
import { callIsMuted } from './voice/callIsMuted.ts';
import { nothingToDo, whatToDoAboutTheVoice } from './voice/whatToDoAboutTheVoice.ts';

const checksEvery = 2000;
const serverIsWaitedFor = 5000;

/** The call that the person is on, whether its page is open or not. */
export class OngoingCall {
  static readonly instance = new OngoingCall();

  readonly current = new BehaviorSubject<CallState | null>(null);
  readonly muted = callIsMuted;
  /** Goes up each time the call is opened from the phone's notice. */
  readonly noticeOpened = new Counter();
  /** The id of a call that has ended here. Its page must end with it: the server may not have heard. */
  readonly endings = new Subject<string>();

  private readonly voice: CallVoiceSession;
  private readonly calls = new CustomerCallService();
  private startedAt: number | null = null;
  private clock: ReturnType<typeof setInterval> | undefined;
  private isListening = false;
  private lastCheck = nothingToDo;

  constructor(voice = CallVoiceSession.instance) {
    this.voice = voice;
  }

  get callId(): string | null {
    return this.current.value?.callId ?? null;
  }

  /** In milliseconds. */
  get elapsed(): number {
    return this.startedAt === null ? 0 : Date.now() - this.startedAt;
  }

  get noticeLine(): string {
    const clock = callClockText(this.elapsed);
    return this.muted.value ? NoticeWords.format('notice.call.muted', { clock }) : clock;
  }

  /** To the buttons of the phone's notice, and for the end of the window. */
  startListening(): void {
    if (this.isListening) return;
    this.isListening = true;
    // No later run can take the call up: the other side would wait, and the server would refuse the next call.
    appLifecycle.subscribe((state) => state === 'detached' && this.callId !== null && void this.hangUp());
    callServiceChannel.onAction((action) => this.pressed(action));
    void callServiceChannel.consumePendingAction().then((action) => this.pressed(action));
  }

  /** The call is up. Said again of the same call, it keeps its time. Whoever has muted themselves while it rang stays so. */
  began(call: CallState, startedAt: number | null = null): void {
    this.startListening();
    const isNew = call.callId !== this.callId;
    this.startedAt ??= startedAt ?? Date.now();
    this.current.next(call);
    ActiveCallGuard.instance.connected(call.callId);
    VoicePlayback.instance.pause();
    this.tellTheNotice(isNew ? 'startCall' : 'updateCall');
    this.clock ??= setInterval(() => void this.check(), checksEvery);
  }

  /** What a poll brought. */
  heard(call: CallState): void {
    if (call.callId !== this.callId) return;
    this.current.next(call);
    if (CallState.isOver(call)) void this.ended(call.callId);
  }

  setMuted(muted: boolean): void {
    if (muted === this.muted.value) return;
    this.muted.next(muted);
    this.tellTheNotice('updateCall');
  }

  /**
   * The call ends here at once, also one that nobody has answered yet. The promise ends when the server knows, or
   * can't be told soon.
   */
  async hangUp(): Promise<void> {
    const callId = this.callId ?? ActiveCallGuard.instance.callId;
    if (callId === null) return;
    await Promise.all([quietly(() => this.calls.end(callId), serverIsWaitedFor), this.ended(callId)]);
  }

  /** Also for a call that only rang. Gives back the voice and the phone's sound, and offers back a channel left. */
  async ended(callId: string): Promise<void> {
    if (this.callId !== null && this.callId !== callId) return;
    const guard = ActiveCallGuard.instance;
    // Before the muting goes.
    const stopped = this.voice.stop();
    clearInterval(this.clock);
    this.clock = undefined;
    this.startedAt = null;
    this.lastCheck = nothingToDo;
    this.current.next(null);
    this.muted.next(false);
    guard.ended(callId);
    this.endings.next(callId);
    // A phone lets nothing begin in a pocket where nothing runs any more.
    if (guard.canStartCall) await OneVoicePath.instance.theCallEnded();
    await Promise.all([stopped, callServiceChannel.stopCall()]);
  }

  /**
   * Whether a call keeps out the next one. The server is asked. A ring of which nothing can be learnt counts as over, or it
   * would block all later calls. A call that is up does not: its microphone is open, and the person can hang up.
   */
  async keepsOutAnother(): Promise<boolean> {
    const guard = ActiveCallGuard.instance;
    const { callId } = guard;
    if (guard.canStartCall) return false;
    if (!callId?.trim()) guard.reset();
    else {
      const call = await this.calls.state(callId);
      if (call && CallState.isOver(call)) void this.ended(callId);
      // Its page goes on asking, and may yet find that it was answered.
      else if (!call && guard.shouldOfferAnswer) guard.ended(callId);
    }
    return !guard.canStartCall;
  }

  private pressed(action: string | null): void {
    if (this.callId === null) return;
    if (action === 'hangUp') void this.hangUp();
    else if (action === 'mute' || action === 'unmute') this.setMuted(action === 'mute');
    else if (action === 'openCall') this.noticeOpened.countUp();
  }

  private async check(): Promise<void> {
    const { callId, clock } = this;
    if (callId === null) return;
    this.tellTheNotice('updateCall');
    // Before the server is asked: a dead line swallows the question, and the call must come to an end all the same.
    this.keepTheVoiceAlive();
    const call = await this.calls.state(callId);
    if (call && clock === this.clock) this.heard(call);
  }

  private keepTheVoiceAlive(): void {
    const call = this.current.value;
    if (!call) return;
    this.lastCheck = whatToDoAboutTheVoice(this.voice, this.lastCheck, Date.now());
    const { action, since } = this.lastCheck;
    if (action === 'endTheCall') void this.hangUp();
    else if (action === 'rebuild') void this.voice.rebuild(call.rtcRoom);
    // It has never started, and the page that would try again may be closed.
    else if (this.voice.room === null && since === null) void this.voice.start(call.rtcRoom);
  }

  private tellTheNotice(what: 'startCall' | 'updateCall'): void {
    const call = this.current.value;
    if (!call) return;
    const title = call.isGroup ? 'Group call' : call.peerName;
    void callServiceChannel[what]({
      callId: call.callId,
      title,
      line: this.noticeLine,
      muted: this.muted.value,
    });
  }
}

import { BehaviorSubject, filter, firstValueFrom, merge, NEVER, switchMap, timer } from 'rxjs';
import { Counter } from '../Counter.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { callServiceChannel } from '../host/channels/callServiceChannel.ts';
import { VoicePlayback } from '../media/voice/playing/VoicePlayback.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { AnyTextKey } from '../ui/texts/TextKey.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import type { CallFlow } from './CallFlow.ts';
import { callClockText } from './callClockText.ts';
import type { CallStage } from './callSteps.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import type { CallState } from './records/CallState.ts';
import { CallVoiceSession } from './voice/CallVoiceSession.ts';
import { callIsMuted } from './voice/callIsMuted.ts';

/** From the start of the app, or the end of a ring, until the phone's service for their channel runs. */
const wayBackTakesAtMost = 5_000;

const beforeItIsUp = new Map<CallStage, AnyTextKey>([
  ['ringing', 'call.status.incoming'],
  ['answering', 'call.status.connecting'],
  ['placing', 'call.status.calling'],
  ['calling', 'call.status.calling'],
]);

/** The call that has the phone, and what the phone does and shows for it. */
export class OngoingCall {
  static readonly instance = new OngoingCall();

  /** From its ring or its press on. */
  flow: CallFlow | null = null;
  /**
   * The one on the phone's notice, which keeps the app awake as that of the channel did before. In a pocket where nothing
   * runs any more the phone lets nothing begin. So a ring needs one, too, where the notice is there already, and where its
   * end leads back to a channel. Null while it has none of this run of the app.
   */
  private onTheNotice: CallFlow | null = null;
  /** The call, once it is up. */
  readonly current = new BehaviorSubject<CallState | null>(null);
  readonly muted = callIsMuted;
  /** Goes up each time the call is opened from the phone's notice. */
  readonly noticeOpened = new Counter();

  get callId(): string | null {
    return this.current.value?.callId ?? null;
  }

  /** In milliseconds. */
  get elapsed(): number {
    return this.flow?.elapsed ?? 0;
  }

  get noticeLine(): string {
    const words = this.flow && beforeItIsUp.get(this.flow.stage);
    const clock = words ? NoticeWords.text(words) : callClockText(this.elapsed);
    return this.muted.value ? NoticeWords.format('notice.call.muted', { clock }) : clock;
  }

  /** To the buttons of the phone's notice, and for the end of the window. */
  startListening(): void {
    appLifecycle.subscribe((state) => state === 'detached' && void this.flow?.step('windowGoes'));
    callServiceChannel.onAction((action) => this.pressed(action));
    void this.takeUpWhatAnEarlierRunLeft();
  }

  /** The one before ends after that: it must not offer back the channel that was left for this one. */
  take(flow: CallFlow): void {
    const before = this.flow;
    this.flow = flow;
    // Where two call each other, they reach each other all the same.
    const isNeverPlaced = before?.stage === 'placing' && before.call.peerId !== flow.call.peerId;
    if (isNeverPlaced) AppNotifications.instance.warning(t('call.place.madeWay'));
    void before?.step('makeWay');
    this.show(flow);
  }

  /** How the call stands. One that is over is shown no more. */
  show(flow: CallFlow): void {
    if (flow !== this.flow || flow.isOver) return;
    if (flow.isUp) {
      const isNew = this.callId === null;
      this.current.next(flow.call);
      ActiveCallGuard.instance.connected(flow.callId);
      if (isNew) VoicePlayback.instance.pause();
    } else ActiveCallGuard.instance.ringing(flow.callId);
    this.tellTheNotice();
  }

  /** Gives back what the phone did for a call that is over, and offers back a channel left. */
  async free(flow: CallFlow): Promise<void> {
    // Before the muting goes.
    const stopped = CallVoiceSession.instance.stop();
    this.current.next(null);
    this.muted.next(false);
    if (flow === this.flow) {
      this.flow = null;
      ActiveCallGuard.instance.ended(flow.callId);
    }
    // By now another call may have it, or is about to be shown.
    await (this.flow === null && OneVoicePath.instance.theCallEnded());
    await this.takeDownTheNoticeOf(flow);
    await stopped;
  }

  setMuted(muted: boolean): void {
    if (muted === this.muted.value) return;
    this.muted.next(muted);
    this.tellTheNotice();
  }

  /** Also one that nobody has answered yet. The promise ends when the server knows, or can't be told soon. */
  async hangUp(): Promise<void> {
    await this.flow?.hangUp();
  }

  /**
   * Whether a call keeps out the next one. The server is asked. A ring of which nothing can be learnt makes way, or it would
   * block all later calls. A call that is up does not: its microphone is open, and the person can hang up.
   */
  async keepsOutAnother(): Promise<boolean> {
    const { flow } = this;
    if (flow && !(await flow.ask()) && !flow.isUp) void flow.step('makeWay');
    return this.flow !== null;
  }

  /** The notice of a call stays when its run of the app is killed, and keeps this one awake until their channel does. */
  private async takeUpWhatAnEarlierRunLeft(): Promise<void> {
    const { flow } = this;
    const kept = await callServiceChannel.consumePendingAction();
    // One that has begun since was not meant.
    if (flow === this.flow) this.pressed(kept);
    const isBack = PttSessionServiceController.instance.runs.pipe(filter(Boolean));
    const nothingLeadsBack = ActiveCallGuard.instance.busy.pipe(
      switchMap((busy) => (busy === 'free' ? timer(wayBackTakesAtMost) : NEVER)),
    );
    await firstValueFrom(merge(isBack, nothingLeadsBack));
    await this.takeDownTheNoticeOf(null);
  }

  private pressed(action: string | null): void {
    if (!this.flow) return;
    if (action === 'hangUp') void this.hangUp();
    else if (action === 'mute' || action === 'unmute') this.setMuted(action === 'mute');
    else if (action === 'openCall') this.noticeOpened.countUp();
  }

  private tellTheNotice(): void {
    const { flow, onTheNotice } = this;
    if (!flow) return;
    const { callId, isGroup, peerName } = flow.call;
    // Where no notice is there, an update shows none.
    const isNeeded =
      flow.stage !== 'ringing' || onTheNotice !== null || OneVoicePath.instance.hasLeftAChannel;
    const takesIt = flow !== onTheNotice && isNeeded;
    if (takesIt) this.onTheNotice = flow;
    void callServiceChannel[takesIt ? 'startCall' : 'updateCall']({
      callId,
      title: isGroup ? 'Group call' : peerName,
      line: this.noticeLine,
      muted: this.muted.value,
    });
  }

  private async takeDownTheNoticeOf(flow: CallFlow | null): Promise<void> {
    if (flow !== this.onTheNotice) return;
    this.onTheNotice = null;
    await callServiceChannel.stopCall();
  }
}

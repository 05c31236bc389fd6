import {
  BehaviorSubject,
  first,
  firstValueFrom,
  interval,
  type Observable,
  Subject,
  Subscription,
  take,
  timer,
} from 'rxjs';
import { GuestPass } from '../account/guests/GuestPass.ts';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ago } from '../host/ago.ts';
import { atMost } from '../host/atMost.ts';
import { barsFrom } from '../media/voice/levelBars.ts';
import { fullLoudness } from '../media/voice/recording/loudness.ts';
import { VoiceRecorder } from '../media/voice/recording/VoiceRecorder.ts';
import { pause } from '../network/pause.ts';
import { mayHaveArrived } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { voiceIsExpectedFor } from './isVoiceExpected.ts';
import type { SosVoice } from './requests/callingForHelp.ts';
import { voicesUnderWay } from './voicesUnderWay.ts';

const minute = 60_000;
const ticksEvery = 200;
const triesAgainEvery = 10_000;
const triesFor = 10 * minute;
/** The server takes nothing from a guest whose time is up. */
const sendingTakes = 10_000;

interface Minute {
  readonly messageId: number;
  readonly startedAt: number;
  readonly samples: number[];
  readonly running: Subscription;
}

/** Records what somebody says after they called for help, and adds it to that call. It needs no screen. */
export class AMinuteOfTheirVoice {
  readonly isRecording = new BehaviorSubject(false);
  /** In milliseconds: a minute, or as long as a guest is there to send it. */
  lasts = minute;
  /** In milliseconds. */
  readonly soFar = new BehaviorSubject(0);
  /** From 0 to 1. */
  readonly howLoud = new BehaviorSubject(0);
  /**
   * What came of a recording, however it ended. After "later" nobody has to wait: it is sent as soon as it can be. The
   * screen that promised it must say when it was not sent, or when nobody knows.
   */
  readonly outcome = new Subject<'sent' | 'later' | 'notSent' | 'unsure'>();

  private readonly visit: AccountVisit;
  /** What they say on a call is meant for that one alone. */
  private readonly callComesUp: Observable<unknown>;
  private readonly recorder = new VoiceRecorder();
  private isBeginning = false;
  private minute: Minute | null = null;

  constructor(visit: AccountVisit, callComesUp: Observable<unknown>) {
    this.visit = visit;
    this.callComesUp = callComesUp;
  }

  /** Whether it records now. */
  async begin(messageId: number): Promise<boolean> {
    if (this.isBeginning || this.minute || messageId < 1 || this.visit.isOver) return false;
    const running = new Subscription(() => this.putTheRecorderAway());
    this.visit.add(running);
    running.add(
      this.callComesUp.subscribe(() => (this.minute ? void this.stopEarly() : running.unsubscribe())),
    );
    this.isBeginning = true;
    const askedAt = Date.now();
    const began = await atMost(voiceIsExpectedFor, this.recorder.start(`sos-${messageId}.m4a`), false);
    this.isBeginning = false;
    // While the phone sleeps, no timer runs.
    if (!began || running.closed || ago(askedAt) >= voiceIsExpectedFor) {
      running.unsubscribe();
      return false;
    }

    this.lasts = longestNow();
    const now: Minute = { messageId, startedAt: performance.now(), samples: [], running };
    this.minute = now;
    running.add(
      this.recorder.levels.subscribe((level) => {
        now.samples.push(level);
        this.howLoud.next(Math.min(level / fullLoudness, 1));
      }),
    );
    running.add(interval(ticksEvery).subscribe(() => this.soFar.next(lengthOf(now))));
    running.add(timer(this.lasts).subscribe(() => void this.stopEarly()));
    // What was said until then may be all that helpers get.
    running.add(this.recorder.cutOff.subscribe(() => void this.stopEarly()));
    this.holdUntilSent(messageId);
    this.soFar.next(0);
    this.isRecording.next(true);
    return true;
  }

  /** Ends the recording and sends it. Resolves after the first try. */
  async stopEarly(): Promise<void> {
    const now = this.minute;
    if (!now) return;
    const durationMs = lengthOf(now);
    const recorded = this.recorder.stop();
    now.running.unsubscribe();
    const file = await recorded;
    if (!file) return this.outcome.next('notSent');
    const tried = firstValueFrom(this.outcome);
    void this.send(now.messageId, { file, durationMs, levels: barsFrom(now.samples) });
    await tried;
  }

  /** Again and again, until something is decided. */
  private async send(messageId: number, voice: SosVoice): Promise<void> {
    const chat = new CustomerChatService(this.visit);
    const end = performance.now() + triesFor;
    let notSent: 'notSent' | 'unsure' = 'notSent';
    for (let tries = 1; ; tries++) {
      const result = await chat.attachSosVoice(messageId, voice);
      if (result.kind === 'ok') return this.outcome.next('sent');
      if (result.kind === 'refused') return this.outcome.next(notSent);
      if (mayHaveArrived(result)) notSent = 'unsure';
      if (tries === 1 && !this.visit.isOver) this.outcome.next('later');
      await pause(triesAgainEvery, this.visit.signal);
      if (this.visit.isOver || performance.now() >= end) return this.outcome.next(notSent);
    }
  }

  /** The voice exists in this window alone until it is sent, so the browser asks before the window goes. */
  private holdUntilSent(messageId: number): void {
    const askFirst = (leaving: Event) => leaving.preventDefault();
    globalThis.addEventListener?.('beforeunload', askFirst);
    voicesUnderWay.next([...voicesUnderWay.value, messageId]);
    this.outcome
      .pipe(first((outcome) => outcome !== 'later'))
      .subscribe(() => globalThis.removeEventListener?.('beforeunload', askFirst));
    // In the app, only the first try keeps anything waiting.
    this.outcome.pipe(take(1)).subscribe(() => {
      voicesUnderWay.next(voicesUnderWay.value.filter((id) => id !== messageId));
    });
  }

  private putTheRecorderAway(): void {
    const wasRecording = this.minute !== null;
    this.minute = null;
    this.recorder.dispose();
    if (!wasRecording) return;
    this.howLoud.next(0);
    this.isRecording.next(false);
    if (this.visit.isOver) this.outcome.next('notSent');
  }
}

function longestNow(): number {
  const { pass } = GuestVisit;
  const left = (pass && GuestPass.timeLeft(pass)) ?? Number.POSITIVE_INFINITY;
  return Math.min(minute, Math.max(left - sendingTakes, Math.floor(left / 2)));
}

const lengthOf = ({ startedAt }: Minute) => Math.min(Math.floor(performance.now() - startedAt), minute);

import { BehaviorSubject, filter, interval, merge, Subscription, skip, takeWhile, timer } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { sayIfCutOff } from '../../account/visit/sayIfCutOff.ts';
import { barsFrom } from '../../media/voice/levelBars.ts';
import { VoiceRecorder } from '../../media/voice/recording/VoiceRecorder.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

export interface SpokenMessage {
  readonly file: File;
  readonly durationMs: number;
  readonly levels: string;
}

interface Recording {
  readonly seconds: number;
  /** The finger has slid so far away that letting go sends nothing. */
  readonly cancelling: boolean;
  /** False for whoever presses once to begin and once to send. */
  readonly isHeld: boolean;
}

const shortestNote = 1000;
const cancelsBeyond = 90;
/** No finger would close the microphone. */
const longestWithoutAFinger = 120_000;
const click = () => navigator.vibrate?.(8);

/**
 * What holding the microphone button does. Whoever can't hold it presses once to begin and once to send; then the
 * microphone closes by itself after a while, and what was said waits for the second press.
 */
export class VoiceHold {
  /** Null while nothing is recorded. */
  readonly recording = new BehaviorSubject<Recording | null>(null);
  private readonly send: (spoken: SpokenMessage) => void;
  /** From the hold until the release, also while the microphone still opens. */
  private held: Hold | null = null;

  constructor(send: (spoken: SpokenMessage) => void) {
    this.send = send;
  }

  async start({ isHeld = true } = {}): Promise<void> {
    if (this.held) return;
    const recorder = new VoiceRecorder();
    const held: Hold = { recorder, isHeld, samples: [], startedAt: 0, running: new Subscription() };
    this.held = held;
    const began = await recorder.start(`said-${Date.now()}.m4a`);
    if (this.held !== held) return;
    if (!began) return this.cancel();

    held.startedAt = performance.now();
    held.running.add(recorder.levels.pipe(filter(Boolean)).subscribe((level) => held.samples.push(level)));
    // The server may end the session while they speak.
    const wasTakenAway = merge(recorder.cutOff, AccountVisit.current.pipe(skip(1)));
    held.running.add(wasTakenAway.subscribe(() => this.tellThatItStopped()));
    const seconds = interval(1000).pipe(takeWhile(() => !held.said));
    held.running.add(seconds.subscribe((tick) => this.change({ seconds: tick + 1 })));
    if (!isHeld) held.running.add(timer(longestWithoutAFinger).subscribe(() => closeTheMicrophone(held)));
    click();
    this.recording.next({ seconds: 0, cancelling: false, isHeld });
  }

  /** How far the finger is from where it came down. */
  movedAway(distance: number): void {
    const cancelling = distance > cancelsBeyond;
    if (this.recording.value?.cancelling !== !cancelling) return;
    if (cancelling) click();
    this.change({ cancelling });
  }

  async letGo(): Promise<void> {
    const { held } = this;
    if (!held || this.recording.value?.cancelling !== false) return this.cancel();
    const { file: recorded, durationMs } = held.said ?? closeTheMicrophone(held);
    if (durationMs < shortestNote) return this.cancel();
    this.end();
    // Until it is a file, and its upload is kept.
    await sayIfCutOff(AccountVisit.current.value, { thing: 'voice' }, async () => {
      const file = await recorded;
      if (file) this.send({ file, durationMs, levels: barsFrom(held.samples) });
      else AppNotifications.instance.error('That voice message could not be recorded. Try again.');
    });
  }

  /** They went elsewhere. Nobody hears a finger being lifted there, but a second press finds what was said. */
  leave(): void {
    const { held } = this;
    if (held && this.recording.value?.isHeld === false) held.said ??= closeTheMicrophone(held);
    else this.cancel();
  }

  /** The button goes away, and no second press can come. */
  drop(): void {
    if (this.recording.value?.isHeld === false) this.tellThatItStopped();
    else this.cancel();
  }

  cancel(): void {
    this.held?.recorder.dispose();
    this.end();
  }

  private tellThatItStopped(): void {
    this.cancel();
    const words = 'The recording stopped. That voice message was not sent.';
    AppNotifications.instance.warning(words, { outlastsTheAccount: true, waitsForThem: false });
  }

  private end(): void {
    this.held?.running.unsubscribe();
    this.held = null;
    this.recording.next(null);
  }

  private change(how: Partial<Recording>): void {
    if (this.recording.value) this.recording.next({ ...this.recording.value, ...how });
  }
}

function closeTheMicrophone(held: Hold) {
  const durationMs = Math.floor(performance.now() - held.startedAt);
  held.said = { file: held.recorder.stop(), durationMs };
  // A finger that lifts knows.
  if (!held.isHeld) click();
  return held.said;
}

interface Hold {
  readonly recorder: VoiceRecorder;
  readonly isHeld: boolean;
  readonly samples: number[];
  readonly running: Subscription;
  startedAt: number;
  said?: { file: Promise<File | null>; durationMs: number };
}

import { BehaviorSubject, filter, interval, merge, Subscription, skip } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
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
}

const shortestNote = 1000;
const cancelsBeyond = 90;
const click = () => navigator.vibrate?.(8);

/** What holding the microphone button does. The microphone is never open without a finger on it. */
export class VoiceHold {
  /** Null while nothing is recorded. */
  readonly recording = new BehaviorSubject<Recording | null>(null);
  private readonly send: (spoken: SpokenMessage) => void;
  /** From the hold until the release, also while the microphone still opens. */
  private held: Hold | null = null;

  constructor(send: (spoken: SpokenMessage) => void) {
    this.send = send;
  }

  async start(): Promise<void> {
    if (this.held) return;
    const recorder = new VoiceRecorder();
    const held: Hold = { recorder, samples: [], startedAt: 0, running: new Subscription() };
    this.held = held;
    const began = await recorder.start(`said-${Date.now()}.m4a`);
    if (this.held !== held) return;
    if (!began) return this.cancel();

    held.startedAt = performance.now();
    held.running.add(recorder.levels.pipe(filter(Boolean)).subscribe((level) => held.samples.push(level)));
    // The server may end the session while they speak.
    const wasTakenAway = merge(recorder.cutOff, AccountVisit.current.pipe(skip(1)));
    held.running.add(wasTakenAway.subscribe(() => this.tellThatItStopped()));
    held.running.add(interval(1000).subscribe((tick) => this.change({ seconds: tick + 1 })));
    click();
    this.recording.next({ seconds: 0, cancelling: false });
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
    const durationMs = Math.floor(performance.now() - (held?.startedAt ?? 0));
    if (!held || this.recording.value?.cancelling !== false || durationMs < shortestNote)
      return this.cancel();
    this.end();
    const file = await held.recorder.stop();
    if (file) this.send({ file, durationMs, levels: barsFrom(held.samples) });
    else AppNotifications.instance.error('That voice message could not be recorded. Try again.');
  }

  cancel(): void {
    this.held?.recorder.dispose();
    this.end();
  }

  private tellThatItStopped(): void {
    this.cancel();
    const words = 'The recording stopped. That voice message was not sent.';
    AppNotifications.instance.warning(words, { outlastsTheAccount: true });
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

interface Hold {
  readonly recorder: VoiceRecorder;
  readonly samples: number[];
  readonly running: Subscription;
  startedAt: number;
}

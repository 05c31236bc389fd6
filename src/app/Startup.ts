import { BehaviorSubject } from 'rxjs';
import { ago } from '../host/ago.ts';
import { atMost } from '../host/atMost.ts';
import { AppUpdateAnswer } from '../reporting/updates/AppUpdateAnswer.ts';

export type StartupPhase = 'settingUp' | 'ready' | 'stopped' | 'failed';

export interface StartupState {
  phase: StartupPhase;
  /** The work takes longer than usual. */
  slow: boolean;
  /** What the version question said last; the gate shows it while the app is stopped. */
  answer: AppUpdateAnswer;
  failure: string;
}

export interface StartupHooks {
  /** Everything that must be done before a screen; it names each step as it begins. */
  work(nextStep: (name: string) => void): Promise<void>;
  /** What starts once the work is done and nothing waits for. */
  afterWork(): void;
  askWhetherWeMayOpen(fresh: boolean): Promise<AppUpdateAnswer>;
  /** An SOS or a call, which the person could not end any more if the app were stopped. The page before may have left it. */
  somethingMustGoOn(): boolean;
  report(error: unknown): void;
}

const slowAfter = 20_000;
const failedAfterThat = 90_000;
/** From the first line on: the question goes out long before the work is done. */
const openWithoutAnAnswerAfter = 3_000;
const askAgainAfter = 30_000;

/**
 * Brings the app from its first line to its first screen, once: the work, then the question whether this
 * version may open. Afterwards it asks that question again whenever the person comes back.
 */
export class Startup {
  readonly state = new BehaviorSubject<StartupState>({
    phase: 'settingUp',
    slow: false,
    answer: AppUpdateAnswer.empty,
    failure: '',
  });

  private readonly hooks: StartupHooks;
  private step = 'starting';
  private askedAt = Number.NEGATIVE_INFINITY;

  constructor(hooks: StartupHooks) {
    this.hooks = hooks;
  }

  async run(): Promise<void> {
    const opensAt = performance.now() + openWithoutAnAnswerAfter;
    try {
      await this.sayIfItIsTakingAWhile(this.hooks.work((name) => this.nextStep(name)));
      this.hooks.afterWork();
      this.nextStep('asking whether this version is still current');
      const question = this.ask();
      const answer = await atMost(opensAt - performance.now(), question, AppUpdateAnswer.empty);
      const stops = answer.hasSomethingToSay && !this.hooks.somethingMustGoOn();
      this.change({ answer, phase: stops ? 'stopped' : 'ready' });
      question.then((late) => this.aLateAnswer(late));
    } catch (error) {
      this.hasFailed(error);
    }
  }

  /** From the gate: a fresh question, whose answer counts whatever it is. */
  async askAgainFromTheGate(): Promise<void> {
    const answer = await this.ask(true);
    if (this.phase !== 'stopped') return;
    this.change({ answer, phase: answer.hasSomethingToSay ? 'stopped' : 'ready' });
  }

  carryOnWithoutUpdating(): void {
    if (this.phase === 'stopped') this.change({ phase: 'ready' });
  }

  async lookAgainOnReturn(): Promise<void> {
    if (this.phase !== 'ready' && this.phase !== 'stopped') return;
    if (ago(this.askedAt) < askAgainAfter) return;
    const answer = await this.ask();
    if (answer.stopsTheApp) this.stopFor(answer);
    else if (this.phase === 'stopped' && !answer.hasSomethingToSay) this.change({ answer, phase: 'ready' });
  }

  private get phase(): StartupPhase {
    return this.state.value.phase;
  }

  private nextStep(name: string): void {
    this.step = name;
  }

  private change(change: Partial<StartupState>): void {
    this.state.next({ ...this.state.value, ...change });
  }

  private aLateAnswer(answer: AppUpdateAnswer): void {
    if (this.phase === 'ready' && answer.stopsTheApp) this.stopFor(answer);
  }

  /** Whoever must not be stopped now is asked about when they come back the next time. */
  private stopFor(answer: AppUpdateAnswer): void {
    if (!this.hooks.somethingMustGoOn()) this.change({ answer, phase: 'stopped' });
  }

  private async ask(fresh = false): Promise<AppUpdateAnswer> {
    // By the clock on the wall: the page's own stands still while a phone sleeps.
    this.askedAt = Date.now();
    try {
      return await this.hooks.askWhetherWeMayOpen(fresh);
    } catch {
      return AppUpdateAnswer.empty;
    }
  }

  private async sayIfItIsTakingAWhile(work: Promise<void>): Promise<void> {
    const late = Symbol('late');
    if ((await atMost(slowAfter, work, late)) !== late) return;
    this.change({ slow: true });
    if ((await atMost(failedAfterThat, work, late)) === late) {
      this.hasFailed(new Error('This step did not end.'));
      // It may all the same.
      await work;
    }
    this.change({ slow: false });
  }

  private hasFailed(error: unknown): void {
    this.hooks.report(error);
    this.change({ phase: 'failed', failure: `While ${this.step}: ${wordsOf(error)}` });
  }
}

function wordsOf(error: unknown): string {
  return error instanceof Error ? error.message || error.name : String(error);
}

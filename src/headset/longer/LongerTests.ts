import { auditTime, BehaviorSubject } from 'rxjs';
import { Counter } from '../../Counter.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { showHeadsetMicCheck } from '../micCheck/showHeadsetMicCheck.tsx';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { HeadsetTestRun } from '../runs/HeadsetTestRun.ts';
import { PressLine } from '../runs/PressLine.ts';
import type { PressSummary } from '../runs/PressSummary.ts';
import { TestInTheLog } from '../runs/TestInTheLog.ts';
import type { TheTestResults } from '../runs/TheTestResults.ts';
import { countPresses } from './countPresses.ts';
import { HeadsetMicForATest } from './HeadsetMicForATest.ts';
import { HowManyDialog } from './HowManyDialog.tsx';

const debug = LiveDebug.instance;
const redrawEvery = 200;

/** The longer headset tests of the check page, one at a time. The log's rows are what a test goes by. */
export class LongerTests {
  readonly changes = new Counter();
  /** Whether the page shows the list of them. */
  readonly areShown = new BehaviorSubject(false);
  /** The last one that ended on this page. */
  lastRun: HeadsetTestRun | null = null;
  isLastRunSaved = true;
  /** Of each test, by its id. */
  latest: ReadonlyMap<string, HeadsetTestRun>;

  private readonly results: TheTestResults;
  private readonly quickTestIsBusy: () => boolean;
  private log: TestInTheLog | null = null;
  private isStarting = false;
  private finishing: Promise<void> | null = null;
  private isClosed = false;

  constructor(results: TheTestResults, quickTestIsBusy: () => boolean) {
    this.results = results;
    this.quickTestIsBusy = quickTestIsBusy;
    this.latest = results.latest();
  }

  get running(): HeadsetTest | null {
    return this.log?.test ?? null;
  }

  /** Of the test that runs. */
  get rows(): readonly LiveDebugEvent[] {
    return this.log?.rows ?? [];
  }

  /** The first one that was never carried out. */
  get next(): HeadsetTest | null {
    return HeadsetTest.all.find((test) => !this.latest.has(test.id) && test !== this.running) ?? null;
  }

  /** The newest first. */
  runsOf({ id }: HeadsetTest): HeadsetTestRun[] {
    return this.results.of(id);
  }

  /** Ends the test that runs, unless the person would rather go on with that. */
  async start(test: HeadsetTest): Promise<void> {
    if (this.isStarting || this.quickTestIsBusy()) return;
    this.isStarting = true;
    try {
      if (!(await this.prepare(test))) return;
      // Meanwhile the page may have gone, or the quick test begun.
      if (this.isClosed || this.quickTestIsBusy()) await HeadsetMicForATest.putBack();
      else this.begin(test);
    } finally {
      this.isStarting = false;
    }
  }

  /** Asks how often the person has pressed, and does nothing when they would rather go on. */
  finish(): Promise<void> {
    this.finishing ??= this.askAndEnd().finally(() => {
      this.finishing = null;
    });
    return this.finishing;
  }

  async clear(): Promise<void> {
    const isSure = await askQuestion({
      title: t('livedebug.clearResults'),
      body: t('livedebug.clearConfirm'),
      no: { label: t('livedebug.cancel') },
      yes: { label: t('livedebug.delete'), danger: true },
    });
    if (!isSure) return;
    await this.results.clear();
    this.lastRun = null;
    this.readLatest();
  }

  /** Somebody else has stored a run. */
  readLatest(): void {
    this.latest = this.results.latest();
    this.changes.countUp();
  }

  /** The page has gone: what runs ends without a question. */
  async close(): Promise<void> {
    this.isClosed = true;
    await Promise.all([HeadsetMicForATest.putBack(), this.log ? this.end(this.log) : this.finishing]);
  }

  private async prepare(test: HeadsetTest): Promise<boolean> {
    if (test.kind === 'doubleTaps' && !(await isSureOfARealSos())) return false;
    await this.finish();
    if (this.running || this.isClosed) return false;
    return test.id !== 'headsetMic5' || this.turnTheHeadsetMicOn();
  }

  private async turnTheHeadsetMicOn(): Promise<boolean> {
    const audio = AudioRouteController.instance;
    const headset = await audio.connectedBluetoothHeadset();
    if (this.isClosed || this.quickTestIsBusy()) return false;
    const works =
      (headset !== null && audio.headsetMicCheckedFor(headset)) || (await showHeadsetMicCheck())?.ok === true;
    if (!works || this.isClosed) return false;
    await HeadsetMicForATest.turnOn();
    return true;
  }

  private begin(test: HeadsetTest): void {
    const log = new TestInTheLog(test);
    log.capture.add(debug.rows.pipe(auditTime(redrawEvery)).subscribe(() => this.changes.countUp()));
    this.log = log;
    this.lastRun = null;
    this.changes.countUp();
  }

  private async askAndEnd(): Promise<void> {
    const { log } = this;
    if (!log) return;
    // The phone's own rows come late.
    await debug.drain();
    if (!this.log) return;
    const { test } = log;
    if (test.kind !== 'free') {
      const count = await HowManyDialog.ask(test, countPresses(test, PressLine.of(log.rows)));
      // The page may have gone meanwhile, and ended the test.
      if (count === null || !this.log) return;
      debug.record('marker', 'pressed_count', { test: test.id, count });
    }
    await this.end(log);
  }

  /** The test is over before anything is waited for, so none ends twice, and none goes on when the store fails. */
  private async end(log: TestInTheLog): Promise<void> {
    const { test } = log;
    const judge = (of: PressSummary) => ({ told: of.marked, verdict: HeadsetTest.judge(test, of) });
    const summary = log.sumUp(judge, { isPageGone: this.isClosed });
    log.capture.unsubscribe();
    this.log = null;
    const micIsBack = HeadsetMicForATest.putBack();
    const session = debug.session?.code ?? null;
    const run = { test: test.id, at: new Date(), summary, session, detail: null };
    // Of an account that has gone, the log has nothing left to judge by.
    const isWorthSaving = summary.arrived > 0 || debug.kept.length > 1;
    this.isLastRunSaved = isWorthSaving && (await this.results.add(run));
    this.lastRun = run;
    this.readLatest();
    await micIsBack;
  }
}

const isSureOfARealSos = () =>
  askQuestion({
    key: 'headset-check-real-sos',
    title: t('livedebug.realSosTitle'),
    body: t('livedebug.realSosBody'),
    no: { label: t('livedebug.cancel') },
    yes: { label: t('livedebug.realSosYes'), key: 'headset-check-real-sos-yes', danger: true },
  });

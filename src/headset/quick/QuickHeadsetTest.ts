/*
 * Drives one test from start to a single call of onDone. Log rows enter through see: while the
 * test learns they go to the learner, and afterwards to the talk record, the SOS watch and the
 * step under way. A judged step comes back through goOn, which writes its row and lets the plan
 * pick the next one, until the plan, a stop or a press off the channel leads to finish. Phase
 * moves from idle through running to done and never back, and the calls that could act too early
 * or too late check it first.
 */
import { Subscription, skip } from 'rxjs';
import { Counter } from '../../Counter.ts';
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { ago } from '../../host/ago.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import type { LearnTheHeadset } from './LearnTheHeadset.ts';
import { QuickPlan } from './QuickPlan.ts';
import type { HeadsetGestureMap } from './records/HeadsetGestureMap.ts';
import { QuickStep, QuickStepKind } from './records/QuickStep.ts';
import { type QuickEnd, QuickTestResult } from './records/QuickTestResult.ts';
import { SosWatch } from './SosWatch.ts';
import { StepUnderWay } from './StepUnderWay.ts';
import { TalkSeen } from './TalkSeen.ts';
import { Timers } from './Timers.ts';
import { type WriteHeadsetRow, writeTestRow } from './writeTestRow.ts';

export interface QuickTestParts {
  audioNow(): Promise<JsonObject>;
  /** Made for this test, and not yet started. */
  readonly learner: LearnTheHeadset;
  /** An SOS from the headset sends nothing meanwhile. */
  readonly practice: boolean;
  /** Of the support session that sees the test. */
  sessionCode(): string | null;
  readonly record: WriteHeadsetRow;
  /** Whether there was a countdown to cancel. */
  cancelSos(): Promise<boolean>;
  /** Called once. */
  onDone(result: QuickTestResult): void;
}

const longestTest = 240_000;

/**
 * One guided test of a headset. It learns what the headset's gestures do, asks for one after the other, and tells from
 * the log what came of each. It only watches: the app acts on the presses as always.
 */
export class QuickHeadsetTest {
  readonly changes = new Counter();
  readonly learner: LearnTheHeadset;
  phase: 'idle' | 'running' | 'done' = 'idle';
  learning = false;

  private readonly parts: QuickTestParts;
  /**
   * One set for three users, told apart by name: limit belongs to this class, window and pause to
   * the step under way, sos to the SOS watch.
   */
  private readonly timers = new Timers<'limit' | 'window' | 'pause' | 'sos'>();
  private readonly running = new Subscription(() => this.timers.stopAll());
  private readonly talk = new TalkSeen();
  private readonly sos: SosWatch;
  private readonly underWay: StepUnderWay;
  private readonly steps: QuickStep[] = [];
  private plan = new QuickPlan(null);
  private startedAt = 0;

  constructor(parts: QuickTestParts) {
    const { timers } = this;
    this.parts = parts;
    this.learner = parts.learner;
    this.sos = new SosWatch({
      practice: parts.practice,
      timers,
      cancelSos: () => parts.cancelSos(),
      // Looks up underWay when it is called, as that is set only further down. The watch has to be
      // made first, because the step is given it as a value.
      onUncancelled: (end) => this.underWay.sosIsOver(end),
    });
    this.underWay = new StepUnderWay({
      timers,
      sos: this.sos,
      audioNow: () => parts.audioNow(),
      onChange: () => this.changes.countUp(),
      onDone: () => this.goOn(),
      onOffChannel: () => this.finish('not_on_a_channel'),
    });
  }

  get current(): QuickStep | null {
    return this.underWay.step;
  }

  /** The pause after a step. */
  get settling(): boolean {
    return this.underWay.settling;
  }

  /** A press has arrived, and what comes of it is still open. */
  get heard(): boolean {
    return !this.settling && (this.current?.latest?.heardAt ?? null) !== null;
  }

  get shownNumber(): number {
    return this.steps.filter(({ step }) => step > 0).length;
  }

  /**
   * A skipped cancel is taken from the plan but not shown, so one missed double tap turns a total
   * of 10 into 9. An extra step adds one.
   */
  get shownTotal(): number {
    return this.shownNumber + this.plan.left;
  }

  start(): void {
    if (this.phase !== 'idle') return;
    this.phase = 'running';
    this.learning = true;
    this.startedAt = Date.now();
    this.timers.start('limit', longestTest, () => void this.stop('timed_out'));
    this.running.add(this.learner.changes.pipe(skip(1)).subscribe(() => this.changes.countUp()));
    void this.learner.whenLearned.then((map) => this.learned(map));
    void this.learner.start();
    this.changes.countUp();
  }

  async stop(endAs: QuickEnd = 'stopped_by_person'): Promise<void> {
    if (this.phase !== 'running') return;
    if (this.learning) {
      this.learning = false;
      this.learner.stop();
    } else if (this.sos.counting) {
      // Marked before the wait, while this step is still the current one. The mark also keeps a
      // try that closes meanwhile from opening another.
      if (this.current) this.current.safetyCancel = true;
      await this.sos.takeBack();
    }
    // Meanwhile the test may have ended, or gone on to another step.
    if (this.phase !== 'running') return;
    this.underWay.breakOff();
    this.finish(endAs);
  }

  see(row: LiveDebugEvent): void {
    if (this.phase !== 'running') return;
    if (this.learning) {
      this.learner.see(row);
      // A phone that acts on the gestures all the same may call for help in earnest.
      if (row.data.practice !== true) this.sos.see(row);
      return;
    }
    // The step comes last because it can end the test within this call, and the summary reads what
    // the other two have gathered.
    this.talk.see(row);
    this.sos.see(row);
    this.underWay.see(row);
  }

  private learned(map: HeadsetGestureMap): void {
    if (this.phase !== 'running' || !this.learning) return;
    this.learning = false;
    this.plan = new QuickPlan(map);
    // Without talk the plan is empty, but next would still ask for an extra cancel if an SOS
    // counts down from the learning. Finishing takes it back instead.
    if (map.talk) this.next();
    else this.finish('finished');
  }

  private goOn(): void {
    // Written only after the pause, so that edges which arrive late still get into the row, and
    // before leave, which drops the step.
    if (this.current) this.write(this.current);
    this.underWay.leave();
    this.next();
  }

  private next(): void {
    if (this.phase !== 'running') return;
    const next = this.plan.next(this.sos.counting, this.talk.mayBeOn);
    if (next === 'finish') this.finish('finished');
    else if (typeof next === 'object') this.begin(next.kind, next.extra);
    else {
      // takeBack clears counting before it first waits, so the next call below no longer sees an
      // SOS. A skipped cancel has used up its place in the plan. Either way the recursion moves
      // on.
      if (next === 'take_back_the_sos') void this.sos.takeBack();
      else this.skipCancel();
      this.next();
    }
  }

  private begin(kind: QuickStepKind, extra: boolean): void {
    const { steps } = this;
    const { map } = this.learner;
    const learned = kind === 'double_tap' ? map?.sos : map?.talk;
    const step = new QuickStep({
      kind,
      step: this.shownNumber + 1,
      order: steps.length + 1,
      gesture: learned ?? QuickStepKind.usualGesture(kind),
      expected: this.expectedOf(kind),
      practice: this.parts.practice && kind !== 'tap',
      extra,
    });
    // Pushed first: begin may replay early rows and end the test within the call, and the summary
    // takes its steps from this list.
    steps.push(step);
    this.underWay.begin(step);
  }

  private skipCancel(): void {
    const order = this.steps.length + 1;
    const expected = this.expectedOf('cancel');
    // Number 0 keeps it out of the count shown, while order still gives it a place among the rows.
    const step = new QuickStep({ kind: 'cancel', step: 0, order, gesture: 'one', expected });
    step.result = 'skipped';
    this.steps.push(step);
    this.write(step);
  }

  private expectedOf(kind: QuickStepKind): PressOutcome {
    if (kind === 'cancel') return PressOutcome.sosCancelled;
    if (kind === 'double_tap') return PressOutcome.sosRaised;
    return this.talk.mayBeOn ? PressOutcome.talkStopped : PressOutcome.talkStarted;
  }

  private write(step: QuickStep): void {
    if (step.written) return;
    step.written = true;
    const isPractice = this.parts.practice && step.kind !== 'tap';
    writeTestRow(this.parts.record, 'step', { ...(isPractice && { practice: true }), ...step.toJson() });
  }

  private finish(end: QuickEnd): void {
    if (this.phase !== 'running') return;
    // Set first, so that a second end is turned away. takeBack is not waited for, but it raises
    // safetyCancels before it returns, and so before the result is made.
    this.phase = 'done';
    void this.sos.takeBack();
    this.running.unsubscribe();
    if (this.current) this.write(this.current);
    this.underWay.leave();
    const result = this.resultOf(end);
    writeTestRow(this.parts.record, 'summary', QuickTestResult.summaryJson(result));
    this.changes.countUp();
    this.parts.onDone(result);
  }

  private resultOf(end: QuickEnd): QuickTestResult {
    const { parts, plan, sos, talk } = this;
    let session: string | null = null;
    // If this fails, session stays null and the test still ends. The function has to run at once,
    // since the result is built right after it.
    void quietly(() => {
      session = parts.sessionCode();
    });
    return {
      gestureMap: this.learner.map,
      singleOf: plan.count('tap'),
      doubleOf: plan.count('double_tap'),
      cancelOf: plan.count('cancel'),
      sosPractice: parts.practice,
      practiceWouldSend: sos.practiceWouldSend,
      talkStarted: talk.started,
      talkStopped: talk.stopped,
      ...talk.pressToTalk,
      session,
      stepRows: [...this.steps],
      end,
      safetyCancels: sos.safetyCancels,
      sosRanOut: sos.ranOut,
      talkMayBeOn: talk.mayBeOn,
      ms: ago(this.startedAt),
    };
  }
}

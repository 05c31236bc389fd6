import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { readWhole } from '../../network/readWhole.ts';
import { keyNameOf } from './records/Gesture.ts';
import type { QuickStep, QuickStepKind } from './records/QuickStep.ts';
import { type QuickStepResult, QuickTry } from './records/QuickTry.ts';
import type { SosWatch, UncancelledEnd } from './SosWatch.ts';
import type { Timers } from './Timers.ts';

interface StepParts {
  readonly timers: Timers<'window' | 'pause'>;
  readonly sos: SosWatch;
  audioNow(): Promise<JsonObject>;
  onChange(): void;
  /** The step is judged, and the pause after it is over. */
  onDone(): void;
  onOffChannel(): void;
}

const pressWithin = 8_000;
/** From a press's first edge. */
const outcomeWithin = 4_000;
const pause = 900;
/** A press may come a little before the step that it is meant for. */
const leeway = 200;

const wanted: Record<QuickStepKind, readonly string[]> = {
  tap: [PressOutcome.talkStarted, PressOutcome.talkStopped, PressOutcome.answered],
  double_tap: [PressOutcome.sosRaised],
  cancel: [PressOutcome.sosCancelled],
};

/** The step that the person is at: which presses are meant for it, and what came of them. */
export class StepUnderWay {
  step: QuickStep | null = null;
  /** Judged, with the pause after it still running. */
  settling = false;

  private readonly parts: StepParts;
  /** Rows of a press in the pause: it is meant for the next step. */
  private early: LiveDebugEvent[] = [];

  constructor(parts: StepParts) {
    this.parts = parts;
  }

  begin(step: QuickStep): void {
    this.step = step;
    step.first = this.openTry();
    this.parts.onChange();
    const { early } = this;
    this.early = [];
    for (const row of early) {
      const { latest } = step;
      if (this.step !== step || !latest?.isOpen) return;
      if (row.name === 'ingress') this.take(latest, row);
      else this.judge(row);
    }
  }

  see(row: LiveDebugEvent): void {
    const what = `${row.cat}/${row.name}`;
    if (what === 'headset/ingress') this.hear(row);
    else if (what === 'headset/press_outcome') this.judge(row);
  }

  /** With the countdown gone, a step that waits for its cancel has nothing left to wait for. */
  sosIsOver(end: UncancelledEnd): void {
    const { step } = this;
    if (!step) return;
    step[end] = true;
    if (step.kind === 'cancel' && step.latest?.isOpen) this.giveUp();
    else this.parts.onChange();
  }

  /** The test ends in the middle of the step. */
  breakOff(): void {
    const { step } = this;
    const latest = step?.latest;
    if (!step || !latest?.isOpen) return;
    latest.got = whatCameOf(latest);
    latest.windowTo = Date.now();
    step.result ??= 'skipped';
    step.stopped = true;
  }

  leave(): void {
    this.step = null;
    this.settling = false;
  }

  private openTry(): QuickTry {
    this.parts.timers.start('window', pressWithin, () => this.giveUp());
    return new QuickTry(Date.now());
  }

  /** The phone reports its edges late, so their own time says which try they belong to. */
  private hear(row: LiveDebugEvent): void {
    const { step } = this;
    if (!step) return;
    const { first, retry, latest } = step;
    const one = [first, retry].find((each) => each && isWithin(each, row.t));
    if (one) this.take(one, row);
    else if (this.settling && isAfter(latest, row.t) && !latest?.isTheRestOfAPressTaken(row))
      this.early.push(row);
  }

  private take(one: QuickTry, row: LiveDebugEvent): void {
    const isFirst = one.heardAt === null;
    one.keys.push(keyNameOf(row.data.key));
    if (row.data.edge === 'DOWN') one.tookAPress(row);
    one.heardAt = Math.min(one.heardAt ?? row.t, row.t);
    // The press had arrived, only its row had not.
    if (one.got === 'nothing') one.got = whatCameOf(one);
    if (!isFirst || !one.isOpen) return;
    this.parts.timers.start('window', outcomeWithin, () => this.giveUp());
    this.parts.onChange();
  }

  private judge(row: LiveDebugEvent): void {
    const { step } = this;
    const latest = step?.latest;
    const outcome = textForm(row.data.outcome);
    if (!step || !latest || outcome === PressOutcome.refused) return;
    if (!latest.isOpen) {
      this.early.push(row);
      return;
    }
    if ('key' in row.data) latest.key ??= keyNameOf(row.data.key);
    if (outcome === PressOutcome.ignoredOffChannel) {
      close(step, latest, 'wrong', outcome);
      this.parts.onOffChannel();
      return;
    }
    latest.outcomeAt = row.t;
    latest.fromPressMs = readWhole(row.data.from_press_ms);
    if (wanted[step.kind].includes(outcome)) this.resolve('worked', outcome);
    else this.resolve(outcome === PressOutcome.notActed ? 'missed' : 'wrong', outcome);
  }

  private giveUp(): void {
    const latest = this.step?.latest;
    if (latest?.isOpen) this.resolve('missed', whatCameOf(latest));
  }

  private resolve(result: QuickStepResult, got: string): void {
    const { step, parts } = this;
    const latest = step?.latest;
    if (!step || !latest) return;
    close(step, latest, result, got);
    if (got === 'nothing') {
      void quietly(async () => {
        latest.audio = await parts.audioNow();
      });
    }
    const wentUncancelled = step.safetyCancel || step.practiceWouldSend;
    const canStillWork = !wentUncancelled && (step.kind !== 'cancel' || parts.sos.counting);
    if (result === 'missed' && !step.retry && canStillWork) step.retry = this.openTry();
    else {
      parts.timers.stop('window');
      this.settling = true;
      parts.timers.start('pause', pause, () => parts.onDone());
    }
    parts.onChange();
  }
}

function close(step: QuickStep, one: QuickTry, result: QuickStepResult, got: string): void {
  one.result = result;
  one.got = got;
  one.windowTo = Date.now();
  step.result ??= result;
}

const whatCameOf = ({ keys }: QuickTry): string => (keys.length > 0 ? 'heard_only' : 'nothing');

const isAfter = (one: QuickTry | null, t: number): boolean =>
  !!one && one.windowTo !== null && one.windowTo < t;

const isWithin = (one: QuickTry, t: number): boolean => t >= one.windowFrom - leeway && !isAfter(one, t);

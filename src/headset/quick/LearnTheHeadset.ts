import { Counter } from '../../Counter.ts';
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { GestureStep } from './records/GestureStep.ts';
import { HeadsetGestureMap } from './records/HeadsetGestureMap.ts';
import { Timers } from './Timers.ts';
import { type WriteHeadsetRow, writeTestRow } from './writeTestRow.ts';

export interface LearnerParts {
  readonly record: WriteHeadsetRow;
  /** On: the phone reports the headset's buttons, and does nothing about them. Done once it does so. */
  listenOnly?(on: boolean): Promise<void>;
  audioNow?(): Promise<JsonObject>;
}

const plan = [
  { gesture: 'one', times: 3, limit: 10_000 },
  { gesture: 'two', times: 2, limit: 9_000 },
  { gesture: 'hold', times: 1, limit: 8_000 },
] as const;

/** A last press may still follow. */
const settlesIn = 1_800;
const pauseBetween = 1_100;
/** A row may be a little older than the step that it belongs to. */
const leeway = 200;

/** Asks for each gesture of a headset's button, and notes what of it reaches the app. It learns once. */
export class LearnTheHeadset {
  readonly changes = new Counter();
  /** Its name, as soon as it is known. */
  headset: string | null = null;
  /** It stays through the pause that follows it. */
  step: GestureStep | null = null;
  readonly done: GestureStep[] = [];
  betweenSteps = false;
  map: HeadsetGestureMap | null = null;
  /** The phone acts on the headset's buttons again by then. */
  readonly whenLearned: Promise<HeadsetGestureMap>;

  private readonly parts: LearnerParts;
  private readonly timers = new Timers<'limit' | 'settling' | 'pause'>();
  private rows: LiveDebugEvent[] = [];
  private startedAt = 0;
  private hasLearned: (map: HeadsetGestureMap) => void = () => {};

  constructor(parts: LearnerParts) {
    this.parts = parts;
    this.whenLearned = new Promise((resolve) => {
      this.hasLearned = resolve;
    });
  }

  /** Asks for nothing before the phone only listens: it would talk to the channel. */
  async start(): Promise<void> {
    if (this.map) return;
    await this.listenOnly(true);
    if (!this.step && !this.map) this.begin(plan[0]);
  }

  see(row: LiveDebugEvent): void {
    const { openStep: step } = this;
    const isEdge = row.cat === 'headset' && row.name === 'ingress';
    if (!step || !isEdge || row.t < this.startedAt - leeway) return;
    this.rows.push(row);
    step.presses = GestureStep.pressesOf(this.rows);
    if (step.runs.length < step.asked) this.timers.stop('settling');
    else this.timers.start('settling', settlesIn, () => void this.endTheStep());
    this.changes.countUp();
  }

  /** The person goes on by hand. */
  next(): void {
    if (!this.openStep) return;
    this.openStep.nextByPerson = true;
    void this.endTheStep();
  }

  /** Ends with what is done. A step in the middle is dropped. */
  stop(): void {
    if (this.map) return;
    const map = new HeadsetGestureMap(this.done, this.headset);
    this.map = map;
    this.step = null;
    this.timers.stopAll();
    writeTestRow(this.parts.record, 'gesture_map', map.toJson({ withSteps: false }));
    this.changes.countUp();
    void this.listenOnly(false).then(() => this.hasLearned(map));
  }

  private get openStep(): GestureStep | null {
    return this.betweenSteps ? null : this.step;
  }

  private begin({ gesture, times, limit }: (typeof plan)[number]): void {
    this.rows = [];
    this.startedAt = Date.now();
    this.step = new GestureStep(gesture, times);
    this.step.windowFrom = this.startedAt;
    this.timers.start('limit', limit, () => void this.endTheStep());
    this.changes.countUp();
  }

  private async endTheStep(): Promise<void> {
    const { openStep: step } = this;
    if (!step) return;
    this.betweenSteps = true;
    this.timers.stopAll();
    step.windowTo = Date.now();
    this.changes.countUp();
    if (step.presses.length === 0) {
      await quietly(async () => {
        step.audio = (await this.parts.audioNow?.()) ?? null;
      });
      if (this.step !== step) return;
    }
    this.done.push(step);
    this.timers.start('pause', pauseBetween, () => this.goOn());
    writeTestRow(this.parts.record, 'gesture_step', step.toJson());
    this.changes.countUp();
  }

  private goOn(): void {
    this.betweenSteps = false;
    const next = plan[this.done.length];
    if (next) this.begin(next);
    else this.stop();
  }

  private listenOnly(on: boolean): Promise<void> {
    return quietly(() => this.parts.listenOnly?.(on));
  }
}

import { readObject } from '../../../host/readers.ts';
import { type JsonObject, textForm } from '../../../network/contractReaders.ts';
import { readWhole } from '../../../network/readWhole.ts';
import { Gesture } from './Gesture.ts';
import { QuickStepResult, QuickTry } from './QuickTry.ts';

export const stepKinds = ['tap', 'double_tap', 'cancel'] as const;
/** What a step asks for: a press that starts or stops talk, one that raises an SOS, one that takes it back. */
export type QuickStepKind = (typeof stepKinds)[number];

export const QuickStepKind = {
  fromWire: (value: unknown): QuickStepKind => stepKinds.find((kind) => kind === value) ?? 'tap',
  usualGesture: (kind: QuickStepKind): Gesture => (kind === 'double_tap' ? 'two' : 'one'),
};

interface Asked {
  readonly kind: QuickStepKind;
  /** The number that the person is shown; 0 for a step that never was shown. */
  readonly step: number;
  /** Its place among all steps, from 1. */
  readonly order: number;
  /** What the person is to do for it. */
  readonly gesture: Gesture;
  /** The outcome's word. */
  readonly expected: string;
  /** The SOS of this step sends nothing. */
  readonly practice?: boolean;
  /** Not of the plan. */
  readonly extra?: boolean;
}

/** One step of a quick test. Only the running test changes it. */
export class QuickStep {
  readonly kind: QuickStepKind;
  readonly step: number;
  readonly order: number;
  readonly gesture: Gesture;
  readonly expected: string;
  readonly practice: boolean;
  readonly extra: boolean;
  first: QuickTry | null = null;
  retry: QuickTry | null = null;
  /** The first try's. A second one never mends it. */
  result: QuickStepResult | null = null;
  /** A practice countdown ran out: a real one would have called for help. */
  practiceWouldSend = false;
  /** The test took the SOS back in the person's place. */
  safetyCancel = false;
  /** The test ended in the middle of it. */
  stopped = false;
  /** Its row is in the log. */
  written = false;

  constructor(asked: Asked) {
    this.kind = asked.kind;
    this.step = asked.step;
    this.order = asked.order;
    this.gesture = asked.gesture;
    this.expected = asked.expected;
    this.practice = asked.practice ?? false;
    this.extra = asked.extra ?? false;
  }

  get latest(): QuickTry | null {
    return this.retry ?? this.first;
  }

  get key(): string | null {
    return this.first?.firstKey ?? null;
  }

  get ms(): number | null {
    return this.first?.ms ?? null;
  }

  /** There was nothing to try, such as an SOS to take back. */
  get wasNotTried(): boolean {
    return this.result === 'skipped' && !this.stopped;
  }

  get got(): string {
    return this.wasNotTried ? 'not_tried' : (this.first?.got ?? 'nothing');
  }

  toJson(): JsonObject {
    const { first, retry, gesture, kind, result } = this;
    return {
      ...(this.step > 0 && { step: this.step }),
      order: this.order,
      kind,
      ...(gesture !== QuickStepKind.usualGesture(kind) && { gesture }),
      expected: this.expected,
      got: this.got,
      key: this.key,
      ms: this.ms,
      result: result ?? 'missed',
      ...(first && first.keys.length > 0 && { keys: [...new Set(first.keys)], heard: first.keys.length }),
      ...(result === 'skipped' && { reason: this.stopped ? 'stopped' : 'no_sos_to_cancel' }),
      ...(this.extra && { extra: true }),
      ...(first?.audio && { audio: first.audio }),
      ...first?.window,
      ...(retry && { retry: retry.toJson() }),
      ...(this.safetyCancel && { safety_cancel: true }),
      ...(this.practiceWouldSend && { practice_would_send: true }),
      ...(this.practice && { practice: true }),
      ...(this.stopped && { stopped: true }),
    };
  }

  static fromJson(value: unknown): QuickStep | null {
    const json = readObject(value);
    if (!json) return null;
    const kind = QuickStepKind.fromWire(json.kind);
    const number = readWhole(json.step) ?? 0;
    const step = new QuickStep({
      kind,
      step: number,
      order: readWhole(json.order) ?? number,
      gesture: Gesture.fromWire(json.gesture) ?? QuickStepKind.usualGesture(kind),
      expected: textForm(json.expected),
      practice: json.practice === true,
      extra: json.extra === true,
    });
    step.practiceWouldSend = json.practice_would_send === true;
    step.safetyCancel = json.safety_cancel === true;
    step.stopped = json.stopped === true;
    step.written = true;
    step.result = QuickStepResult.fromName(json.result);
    if (step.wasNotTried) return step;
    step.first = QuickTry.fromJson(json);
    step.first.result = step.result;
    const retry = readObject(json.retry);
    step.retry = retry && QuickTry.fromJson(retry);
    return step;
  }
}

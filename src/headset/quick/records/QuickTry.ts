import type { LiveDebugEvent } from '../../../diagnostics/LiveDebugEvent.ts';
import { readObject } from '../../../host/readers.ts';
import { type JsonObject, textForm } from '../../../network/contractReaders.ts';
import { readWhole } from '../../../network/readWhole.ts';
import { keyNameOf, longestPress } from './Gesture.ts';

export const stepResults = ['worked', 'missed', 'wrong', 'skipped'] as const;
export type QuickStepResult = (typeof stepResults)[number];

export const QuickStepResult = {
  fromName: (value: unknown): QuickStepResult | null => stepResults.find((name) => name === value) ?? null,
};

interface TakenPress {
  readonly key: string;
  readonly downTime: number;
  readonly t: number;
}

/** One window in which the test waits for a press. */
export class QuickTry {
  /** 0 for a try that was read back. */
  readonly windowFrom: number;
  /** Of every edge that belongs to this try. */
  readonly keys: string[] = [];
  heardAt: number | null = null;
  outcomeAt: number | null = null;
  fromPressMs: number | null = null;
  /** Until then it is open. */
  windowTo: number | null = null;
  /**
   * What came of the press: an outcome's word, `ignored_off_channel`, `heard_only` where nothing came of it, or
   * `nothing` where none arrived.
   */
  got: string | null = null;
  /** The phone's sound, where no press arrived. */
  audio: JsonObject | null = null;
  key: string | null = null;
  result: QuickStepResult | null = null;
  private readonly taken: TakenPress[] = [];
  private storedMs: number | null = null;

  constructor(windowFrom: number) {
    this.windowFrom = windowFrom;
  }

  get isOpen(): boolean {
    return this.windowTo === null;
  }

  get firstKey(): string | null {
    return this.key ?? this.keys[0] ?? null;
  }

  /** From the press to what came of it. */
  get ms(): number | null {
    const { outcomeAt, heardAt } = this;
    if (outcomeAt === null) return this.storedMs;
    return heardAt !== null && outcomeAt >= heardAt ? outcomeAt - heardAt : this.fromPressMs;
  }

  get window(): JsonObject {
    if (this.windowFrom <= 0) return {};
    return {
      window_from: this.windowFrom,
      ...(this.heardAt !== null && { heard_at: this.heardAt }),
      ...(this.windowTo !== null && { window_to: this.windowTo }),
    };
  }

  /** Remembers the press that this edge began. */
  tookAPress({ t, data }: LiveDebugEvent): void {
    this.taken.push({ key: keyNameOf(data.key), downTime: readWhole(data.down_time) ?? 0, t });
  }

  /** Whether this edge ends a press that the try already has. */
  isTheRestOfAPressTaken({ t, data }: LiveDebugEvent): boolean {
    const downTime = readWhole(data.down_time) ?? 0;
    return this.taken.some((press) => {
      if (press.key !== keyNameOf(data.key) || press.downTime !== downTime) return false;
      return downTime !== 0 || (data.edge === 'UP' && t >= press.t && t - press.t <= longestPress);
    });
  }

  toJson(): JsonObject {
    return {
      got: this.got ?? 'nothing',
      key: this.firstKey,
      ms: this.ms,
      result: this.result,
      ...(this.keys.length > 0 && { heard: this.keys.length }),
      ...(this.audio && { audio: this.audio }),
      ...this.window,
    };
  }

  static fromJson(json: JsonObject): QuickTry {
    const one = new QuickTry(0);
    one.got = textForm(json.got) || null;
    one.key = textForm(json.key) || null;
    one.storedMs = readWhole(json.ms);
    one.result = QuickStepResult.fromName(json.result);
    one.audio = readObject(json.audio);
    return one;
  }
}

import type { LiveDebugEvent } from '../../../diagnostics/LiveDebugEvent.ts';
import { readList, readObject } from '../../../host/readers.ts';
import { type JsonObject, textForm } from '../../../network/contractReaders.ts';
import { readWhole } from '../../../network/readWhole.ts';
import { Gesture, keyNameOf, longestPress } from './Gesture.ts';

/** What one run of presses means to the app. */
export type GestureMeaning = 'nothing' | 'one_control' | 'two_controls' | 'sos_key' | 'other';

/** One press of a headset's button. A headset may report only one of its two edges. */
export interface GesturePress {
  readonly key: string;
  /** When it went down, or up where that is all that was seen. */
  readonly at: number;
  readonly down: boolean;
  readonly up: boolean;
}

/** Presses that belong to one gesture. Never empty. */
export type PressRun = readonly GesturePress[];

/** Some headsets send every edge twice. */
const sameEdgeWithin = 149;
const sameRunWithin = 400;

const sosKeys = new Set(['MEDIA_NEXT', 'MEDIA_PREVIOUS']);
const controlKeys = new Set(['MEDIA_PLAY', 'MEDIA_PAUSE', 'MEDIA_PLAY_PAUSE', 'HEADSETHOOK']);

/** One gesture that the person was asked for, and what of it reached the app. */
export class GestureStep {
  readonly gesture: Gesture;
  /** How many times. */
  readonly asked: number;
  presses: readonly GesturePress[] = [];
  /** The phone's sound, where no press came. */
  audio: JsonObject | null = null;
  /** The person went on by hand. */
  nextByPerson = false;
  windowFrom: number | null = null;
  windowTo: number | null = null;

  constructor(gesture: Gesture, asked: number) {
    this.gesture = gesture;
    this.asked = asked;
  }

  get runs(): PressRun[] {
    return GestureStep.runsOf(this.presses);
  }

  get meaning(): GestureMeaning {
    return GestureStep.meaningOfStep(this.runs);
  }

  /** Whether the headset sent the same thing each time. */
  get agreed(): boolean {
    return new Set(this.runs.map(GestureStep.meaningOf)).size <= 1;
  }

  static pressesOf(rows: readonly LiveDebugEvent[]): GesturePress[] {
    const presses: GesturePress[] = [];
    const seenAt = new Map<string, number>();
    const edges = rows.filter(({ cat, name }) => cat === 'headset' && name === 'ingress');
    for (const { t, data } of edges.toSorted((a, b) => a.t - b.t)) {
      const key = keyNameOf(data.key);
      const isDown = data.edge === 'DOWN';
      if (!isDown && data.edge !== 'UP') continue;
      const last = seenAt.get(`${key}|${isDown}`);
      seenAt.set(`${key}|${isDown}`, t);
      if (last !== undefined && t - last <= sameEdgeWithin) continue;
      const begun = isDown
        ? -1
        : presses.findLastIndex(
            (press) => press.key === key && press.down && !press.up && t - press.at <= longestPress,
          );
      const press = presses[begun];
      if (press) presses[begun] = { ...press, up: true };
      else presses.push({ key, at: t, down: isDown, up: !isDown });
    }
    return presses;
  }

  static runsOf(presses: readonly GesturePress[]): PressRun[] {
    const runs: GesturePress[][] = [];
    for (const press of presses) {
      const run = runs.at(-1);
      const last = run?.at(-1);
      if (run && last && press.at - last.at <= sameRunWithin) run.push(press);
      else runs.push([press]);
    }
    return runs;
  }

  static meaningOf(this: void, run: PressRun): GestureMeaning {
    if (run.length === 0) return 'nothing';
    // The phone itself has made "next" or "previous" of it.
    if (run.some(({ key }) => sosKeys.has(key))) return 'sos_key';
    const controls = run.filter(({ key }) => controlKeys.has(key)).length;
    if (controls === 0) return 'other';
    return controls === 1 ? 'one_control' : 'two_controls';
  }

  /** The most frequent one, and of several the first. */
  static meaningOfStep(runs: readonly PressRun[]): GestureMeaning {
    const counts = new Map<GestureMeaning, number>();
    for (const meaning of runs.map(GestureStep.meaningOf)) {
      counts.set(meaning, (counts.get(meaning) ?? 0) + 1);
    }
    const most = Math.max(...counts.values());
    return [...counts].find(([, count]) => count === most)?.[0] ?? 'nothing';
  }

  toJson(): JsonObject {
    const { runs } = this;
    return {
      gesture: this.gesture,
      asked: this.asked,
      meaning: this.meaning,
      gestures_seen: runs.length,
      presses: this.presses.length,
      nothing: this.presses.length === 0,
      ...(!this.agreed && { mixed: true }),
      keys: runs.map((run) => run.map(({ key, down, up }) => `${key}:${down ? 'D' : ''}${up ? 'U' : ''}`)),
      ...(this.nextByPerson && { next_by_person: true }),
      ...(this.audio && { audio: this.audio }),
      ...(this.windowFrom !== null && { window_from: this.windowFrom }),
      ...(this.windowTo !== null && { window_to: this.windowTo }),
    };
  }

  static fromJson(value: unknown): GestureStep | null {
    const json = readObject(value);
    const gesture = Gesture.fromWire(json?.gesture);
    if (!json || !gesture) return null;
    const step = new GestureStep(gesture, readWhole(json.asked) ?? 0);
    step.presses = pressesIn(readList(json.keys));
    step.nextByPerson = json.next_by_person === true;
    step.audio = readObject(json.audio);
    return step;
  }
}

/** Their times are not stored: any that make the same runs will do. */
function pressesIn(keys: readonly unknown[]): GesturePress[] {
  let at = 0;
  return keys
    .filter((run) => Array.isArray(run))
    .flatMap((run) => {
      const presses = run.map((word) => {
        const [, key = '', edges = ''] = /^(.*?)(?::([^:]*))?$/s.exec(textForm(word)) ?? [];
        at += 50;
        return { key, at, down: edges.includes('D'), up: edges.includes('U') };
      });
      at += 1_600;
      return presses;
    });
}

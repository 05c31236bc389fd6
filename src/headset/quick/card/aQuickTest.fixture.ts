/*
 * Builds ready-made quick test records for tests, so that they need no running test and no
 * headset. Scripted key edges go through the real press parser into gesture steps, and these make
 * up the map in a default result in which each step worked. Callers override single fields. The
 * default map and step rows are shared between results, so a test must not change them in place.
 */
import { rowsOf } from '../HeadsetRows.fixture.ts';
import type { Gesture } from '../records/Gesture.ts';
import { GestureStep } from '../records/GestureStep.ts';
import { HeadsetGestureMap } from '../records/HeadsetGestureMap.ts';
import { QuickStep, QuickStepKind } from '../records/QuickStep.ts';
import type { QuickTestResult } from '../records/QuickTestResult.ts';
import { type QuickStepResult, QuickTry } from '../records/QuickTry.ts';

/**
 * With the 400 ms limit between presses of one run, tap becomes two runs of one press, as 2000 ms
 * lie between them. In doubleTap only 300 ms do, so it is one run of two presses.
 */
const sent = {
  nothing: '',
  tap: 'HEADSETHOOK:D@0 HEADSETHOOK:U@80 HEADSETHOOK:D@2000 HEADSETHOOK:U@2080',
  doubleTap: 'HEADSETHOOK:D@0 HEADSETHOOK:U@80 HEADSETHOOK:D@300 HEADSETHOOK:U@380',
  nextTrack: 'MEDIA_NEXT:D@0 MEDIA_NEXT:U@10',
};

/** A gesture that was asked for, and what the headset sent. */
export function learned(gesture: Gesture, what: keyof typeof sent): GestureStep {
  const step = new GestureStep(gesture, 2);
  step.presses = GestureStep.pressesOf(rowsOf(sent[what]));
  return step;
}

export const usualMap = new HeadsetGestureMap([learned('one', 'tap'), learned('two', 'doubleTap')], null);

/** A step in the words of its row: what it asked for, how it went, what the phone received. */
export function stepOf(
  kind: QuickStepKind,
  result: QuickStepResult | null = null,
  got = 'talk_started',
  more: Partial<Pick<QuickStep, 'step' | 'gesture' | 'retry' | 'practiceWouldSend' | 'safetyCancel'>> = {},
): QuickStep {
  // The gesture is taken out because the constructor needs it; the other extras are plain fields,
  // assigned afterwards.
  const { step: n = 1, gesture = QuickStepKind.usualGesture(kind), ...rest } = more;
  const expected = { tap: 'talk_started', double_tap: 'sos_raised', cancel: 'sos_cancelled' }[kind];
  const step = new QuickStep({ kind, step: n, order: n, gesture, expected, practice: kind !== 'tap' });
  // Without a result there is no first try either, and the step's got then reads as nothing.
  return Object.assign(step, { result, first: result && tryOf(result, got) }, rest);
}

export function tryOf(result: QuickStepResult, got: string): QuickTry {
  const key = got === 'nothing' ? null : 'HEADSETHOOK';
  return Object.assign(new QuickTry(1), { result, got, key });
}

const allWorked = (
  ['tap', 'tap', 'tap', 'tap', 'tap', 'tap', 'double_tap', 'cancel', 'double_tap', 'cancel'] as const
).map((kind, index) => stepOf(kind, 'worked', 'talk_started', { step: index + 1 }));

/** Of a test in which everything worked, but for what is given. */
export function resultOf(more: Partial<QuickTestResult> = {}): QuickTestResult {
  // The totals are not worked out from stepRows: a caller that replaces the rows must set
  // singleOf, doubleOf and cancelOf to match.
  return {
    gestureMap: usualMap,
    singleOf: 6,
    doubleOf: 2,
    cancelOf: 2,
    sosPractice: true,
    practiceWouldSend: 0,
    talkStarted: 3,
    talkStopped: 3,
    pressToTalkMs: 184,
    pressToTalkFrom: 'press_timing',
    session: null,
    stepRows: allWorked,
    end: 'finished',
    safetyCancels: 0,
    sosRanOut: false,
    talkMayBeOn: false,
    ms: 96_000,
    ...more,
  };
}

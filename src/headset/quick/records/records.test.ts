/*
 * Tests how key edges become presses, runs and a meaning, how a gesture map picks its gestures
 * from them, and how a test result is judged and stored. pressesIn turns a line of edges into
 * presses, and learned builds a map from such lines. tried and resultOf build steps and results
 * that are good unless a case changes something. Each record is also sent through its JSON form
 * and back.
 */
import { expect, it } from 'vitest';
import { rowsOf } from '../HeadsetRows.fixture.ts';
import type { Gesture } from './Gesture.ts';
import { GestureStep } from './GestureStep.ts';
import { HeadsetGestureMap } from './HeadsetGestureMap.ts';
import { QuickStep, type QuickStepKind } from './QuickStep.ts';
import { QuickTestResult } from './QuickTestResult.ts';
import type { QuickStepResult } from './QuickTry.ts';
import { QuickTry } from './QuickTry.ts';

/** `HEADSETHOOK:D@0` is that key going down at 0 ms. */
const pressesIn = (edges: string) => GestureStep.pressesOf(rowsOf(edges));

// Pins the limits from both sides: downs 400 ms apart form one run and 401 ms two, an edge after
// 149 ms is a copy and after 150 ms a press, and a hold keeps its release up to 1500 ms. Edges at
// 0, 100 and 200 ms stay one press, so the distance counts from the edge before, even if that was
// a copy itself.
it.each([
  [
    'two taps 400 ms apart',
    'HEADSETHOOK:D@0 HEADSETHOOK:U@80 HEADSETHOOK:D@400',
    [['DU', 'D']],
    'two_controls',
  ],
  ['two taps 401 ms apart', 'HEADSETHOOK:D@0 HEADSETHOOK:D@401', [['D'], ['D']], 'one_control'],
  ['an edge that came twice', 'HEADSETHOOK:D@0 HEADSETHOOK:D@149', [['D']], 'one_control'],
  ['edges 150 ms apart', 'HEADSETHOOK:D@0 HEADSETHOOK:D@150', [['D', 'D']], 'two_controls'],
  ['an edge every 100 ms', 'HEADSETHOOK:D@0 HEADSETHOOK:D@100 HEADSETHOOK:D@200', [['D']], 'one_control'],
  ['a hold of 1500 ms', 'HEADSETHOOK:D@0 HEADSETHOOK:U@1500', [['DU']], 'one_control'],
  ['a hold of 1501 ms', 'HEADSETHOOK:D@0 HEADSETHOOK:U@1501', [['D'], ['U']], 'one_control'],
  ['a track key', 'HEADSETHOOK:D@0 MEDIA_NEXT:D@200', [['D', 'D']], 'sos_key'],
  ['a volume key', 'VOLUME_UP:D@0', [['D']], 'other'],
])('reads %s', (_what, edges, runs, meaning) => {
  const step = new GestureStep('one', 3);
  step.presses = pressesIn(edges);
  // Writes each press as the edges it has: 'DU' for a full one, 'D' or 'U' where the other edge is
  // lacking. The inner lists are the runs.
  const edgesOf = step.runs.map((run) => run.map(({ down, up }) => `${down ? 'D' : ''}${up ? 'U' : ''}`));
  expect([edgesOf, step.meaning]).toEqual([runs, meaning]);
  expect(GestureStep.fromJson(JSON.parse(JSON.stringify(step.toJson())))?.toJson()).toEqual(step.toJson());
});

function learned(...steps: [Gesture, string][]): HeadsetGestureMap {
  return new HeadsetGestureMap(
    steps.map(([gesture, edges]) => {
      const step = new GestureStep(gesture, 1);
      step.presses = pressesIn(edges);
      return step;
    }),
    null,
  );
}

/**
 * One press, which reads as 'one_control'.
 */
const tap = 'HEADSETHOOK:D@0';
/**
 * The second down comes 300 ms after the first, within the 400 ms of a run, so this reads as
 * 'two_controls'.
 */
const twice = 'HEADSETHOOK:D@0 HEADSETHOOK:D@300';

// After the steps come the expected talk gesture, the expected SOS gesture and asTheAppSays. Where
// 'one' and 'two' both read as a single tap, talk goes to 'one', the first of them.
it.each<[string, [Gesture, string][], Gesture | null, Gesture | null, boolean]>([
  [
    'as the app explains it',
    [
      ['one', tap],
      ['two', twice],
    ],
    'one',
    'two',
    true,
  ],
  [
    'the other way round',
    [
      ['one', twice],
      ['two', tap],
    ],
    'two',
    'one',
    false,
  ],
  [
    'with a hold for SOS',
    [
      ['one', tap],
      ['two', tap],
      ['hold', twice],
    ],
    'one',
    'hold',
    false,
  ],
  [
    'without an SOS',
    [
      ['one', tap],
      ['two', tap],
    ],
    'one',
    null,
    false,
  ],
  [
    'without anything',
    [
      ['one', ''],
      ['two', ''],
    ],
    null,
    null,
    false,
  ],
])('finds the gestures of a headset %s', (_what, steps, talk, sos, asTheAppSays) => {
  const map = learned(...steps);
  expect([map.talk, map.sos, map.asTheAppSays]).toEqual([talk, sos, asTheAppSays]);
  expect(HeadsetGestureMap.fromJson(map.toJson())?.toJson()).toEqual(map.toJson());
});

it('takes the most frequent meaning, of equals the first, and says that they differ', () => {
  const step = new GestureStep('one', 2);
  // Two runs, 0 alone and 2000 with 2300, give each meaning once, so the first one wins.
  step.presses = pressesIn('HEADSETHOOK:D@0 HEADSETHOOK:D@2000 HEADSETHOOK:D@2300');
  expect(step.toJson()).toMatchObject({ meaning: 'one_control', mixed: true, gestures_seen: 2, presses: 3 });
  // Here 'other' comes first but only once, while 2000 with 2300 and 4000 with 4300 give
  // 'two_controls' twice.
  step.presses = pressesIn(
    'VOLUME_UP:D@0 HEADSETHOOK:D@2000 HEADSETHOOK:D@2300 HEADSETHOOK:D@4000 HEADSETHOOK:D@4300',
  );
  expect(step.meaning).toBe('two_controls');
});

/**
 * A step with its tries already judged. The step keeps the result of the first try, also where a
 * retry follows, and that retry always counts as 'worked'.
 */
function tried(kind: QuickStepKind, result: QuickStepResult, got: string, retryGot?: string): QuickStep {
  const step = new QuickStep({ kind, step: 1, order: 1, gesture: 'one', expected: 'talk_started' });
  step.result = result;
  // A skipped step gets no try at all, which the store test below expects to read 'not_tried'.
  if (result === 'skipped') return step;
  // Heard at 1200 and answered at 1300, each try gives the 100 ms that the store test looks for.
  const answered = (word: string, judged: QuickStepResult) =>
    Object.assign(new QuickTry(1000), {
      got: word,
      result: judged,
      windowTo: 3000,
      heardAt: 1200,
      outcomeAt: 1300,
    });
  step.first = answered(got, result);
  if (retryGot) step.retry = answered(retryGot, 'worked');
  return step;
}

/**
 * With one step that worked, these defaults are judged 'good', so a case needs to name only what
 * spoils it. `more` comes last and can replace even the step rows.
 */
function resultOf(stepRows: QuickStep[], more: Partial<QuickTestResult> = {}): QuickTestResult {
  return {
    gestureMap: null,
    singleOf: 1,
    doubleOf: 1,
    cancelOf: 1,
    sosPractice: true,
    practiceWouldSend: 0,
    talkStarted: 1,
    talkStopped: 1,
    pressToTalkMs: 80,
    pressToTalkFrom: 'press_timing',
    session: null,
    stepRows,
    end: 'finished',
    safetyCancels: 0,
    sosRanOut: false,
    talkMayBeOn: false,
    ms: 90_000,
    ...more,
  };
}

const works = tried('tap', 'worked', 'talk_started');

// Two cases depend on the order of the checks in verdict: without an SOS gesture the answer is
// 'no_sos_gesture', but 'some_lost' as soon as talkStopped is 0 too. The last case shows that a
// retry that worked does not mend its step.
it.each<[string, Partial<QuickTestResult>, string]>([
  ['everything worked', {}, 'good'],
  ['a practice SOS ran out', { practiceWouldSend: 1 }, 'some_lost'],
  ['it was stopped', { end: 'stopped_by_person' }, 'some_lost'],
  ['nothing starts talk', { gestureMap: learned(['one', '']) }, 'no_talk_gesture'],
  ['nothing raises an SOS', { gestureMap: learned(['one', tap]) }, 'no_sos_gesture'],
  [
    'nothing raises an SOS or ends a talk',
    { gestureMap: learned(['one', tap]), talkStopped: 0 },
    'some_lost',
  ],
  ['a second try worked', { stepRows: [tried('tap', 'missed', 'nothing', 'talk_started')] }, 'some_lost'],
])('judges a test in which %s', (_what, more, verdict) => {
  expect(QuickTestResult.verdict(resultOf([works], more))).toBe(verdict);
});

it('keeps steps, counts and verdict through the store, and lists what did not work', () => {
  // The double tap counts as tried but not as worked, and only its first try as not received. The
  // skipped cancel step appears in cancel_skipped and not in cancel_all.
  const result = resultOf([
    works,
    tried('double_tap', 'missed', 'nothing', 'sos_raised'),
    tried('cancel', 'skipped', ''),
  ]);
  const json = QuickTestResult.toJson(result);
  expect(json).toMatchObject({
    single_ok: 1,
    double_all: 1,
    double_ok: 0,
    cancel_all: 0,
    cancel_skipped: 1,
    not_received: 1,
    missed: [{ kind: 'double_tap', got: 'nothing', retry_got: 'sos_raised' }],
    step_rows: [{ ms: 100 }, { gesture: 'one' }, { got: 'not_tried', reason: 'no_sos_to_cancel' }],
  });
  // Only the summaries are compared, because a try that was read back has lost its window times
  // and the keys it heard.
  const readBack = QuickTestResult.fromJson(JSON.parse(JSON.stringify(json)));
  expect(readBack && QuickTestResult.summaryJson(readBack)).toEqual(QuickTestResult.summaryJson(result));
  expect([QuickTestResult.fromJson({}), QuickTestResult.fromJson('damaged')]).toEqual([null, null]);
});

/*
 * Drives LearnTheHeadset on a fake clock, with a recorder and a phone that answers at once or
 * after a set delay. The tests follow when a step ends, which presses count for it, and what a
 * stop leaves behind. Exact milliseconds matter, so several tests look just before and just after
 * a deadline.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { JsonObject } from '../../network/contractReaders.ts';
import { pause } from '../../network/pause.ts';
import { rowsOf } from './HeadsetRows.fixture.ts';
import { LearnTheHeadset } from './LearnTheHeadset.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The async form also lets promises settle between timers, which the learner needs as it awaits
 * the phone and the audio state.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

async function start(audioNow = async (): Promise<JsonObject> => ({ sco_on: false }), phoneAnswersAfter = 0) {
  const rows: JsonObject[] = [];
  const listensOnly: boolean[] = [];
  const learner = new LearnTheHeadset({
    record: (_name, data) => rows.push(data),
    async listenOnly(on) {
      if (phoneAnswersAfter) await pause(phoneAnswersAfter);
      listensOnly.push(on);
    },
    audioNow,
  });
  // Not awaited, because with a slow phone it would wait on a clock that only pass moves. The zero
  // step after it is enough for the first gesture to open where the phone answers at once.
  void learner.start();
  await pass(0);
  /** The headset sends these from now on. */
  function sends(edges: string): void {
    const now = Date.now();
    for (const row of rowsOf(edges)) {
      // A row from before now is delivered at once but keeps its old time, which is what the
      // leeway is tested with.
      setTimeout(() => learner.see({ ...row, t: now + row.t }), Math.max(row.t, 0));
    }
  }
  return { learner, rows, listensOnly, sends };
}

const windowOf = ({ window_from, window_to }: JsonObject) => Number(window_to) - Number(window_from);

it('asks for each gesture as long as it may take, where nothing arrives', async () => {
  const { learner, rows, listensOnly } = await start();
  // Three windows of 10,000, 9,000 and 8,000 ms, each followed by a pause of 1,100, make 30,300.
  // One millisecond earlier the last pause is still running.
  await pass(30_299);
  expect([learner.map, learner.betweenSteps]).toEqual([null, true]);
  await pass(1);
  expect(rows.slice(0, 3).map(windowOf)).toEqual([10_000, 9_000, 8_000]);
  expect(rows).toMatchObject([
    { row: 'gesture_step', gesture: 'one', nothing: true, audio: { sco_on: false } },
    { row: 'gesture_step', gesture: 'two' },
    { row: 'gesture_step', gesture: 'hold' },
    { test: 'quick', row: 'gesture_map', talk: null, sos: null },
  ]);
  expect(rows[3]).not.toHaveProperty('steps');
  expect(await learner.whenLearned).toBe(learner.map);
  expect(listensOnly).toEqual([true, false]);
});

const threeTaps = 'HEADSETHOOK:D@1000 HEADSETHOOK:D@2000 HEADSETHOOK:D@3000';

// A step settles 1,800 ms after its last press once enough have come: 3,000 gives 4,800, and 4,799
// gives 6,599. A press at 9,000 would settle at 10,800, so the limit of 10,000 ends it first. Rows
// up to 200 ms older than the step count, hence -200 but not -201.
it.each([
  ['soon after enough taps', threeTaps, 3, 4_800],
  ['later where another follows', `${threeTaps} HEADSETHOOK:D@4799`, 4, 6_599],
  [
    'in time where the taps never stop',
    `${threeTaps} HEADSETHOOK:D@4700 HEADSETHOOK:D@6400 HEADSETHOOK:D@8100 HEADSETHOOK:D@9000`,
    7,
    10_000,
  ],
  ['with a row that is a little late', `HEADSETHOOK:U@-200 ${threeTaps}`, 4, 4_800],
  ['without a row of the time before', `HEADSETHOOK:U@-201 ${threeTaps}`, 3, 4_800],
])('ends a step %s', async (_when, edges, presses, ms) => {
  const { rows, sends } = await start();
  sends(edges);
  await pass(10_000);
  expect(rows.map((row) => [row.presses, windowOf(row)])).toEqual([[presses, ms]]);
});

it('goes on by hand, but hears nothing between the steps', async () => {
  const { learner, rows, sends } = await start();
  learner.next();
  await pass(500);
  // This call and the press after it fall into the pause, which ends at 1,100, so neither may
  // touch the second step.
  learner.next();
  sends('HEADSETHOOK:D@0');
  await pass(600);
  expect(learner.step).toMatchObject({ gesture: 'two', presses: [], nextByPerson: false });
  expect(rows).toMatchObject([{ gesture: 'one', presses: 0, next_by_person: true, audio: {} }]);
});

it('can be stopped at any time, once and for good, and drops the step in the middle', async () => {
  // Holds back the audio state, so that the stop comes while the second step, which has no
  // presses, is still waiting for it. The late answer must not add that step.
  let answer = (_audio: JsonObject) => {};
  const { learner, rows, listensOnly, sends } = await start(
    () => new Promise((resolve) => (answer = resolve)),
  );
  sends(threeTaps);
  await pass(4_800 + 1_100);
  learner.next();
  learner.stop();
  answer({});
  learner.stop();
  void learner.start();
  await pass(60_000);
  expect(rows).toMatchObject([{ gesture: 'one' }, { row: 'gesture_map', talk: 'one' }]);
  expect([learner.step, learner.map?.tried.length, listensOnly]).toEqual([null, 1, [true, false]]);
});

it('asks for nothing before the phone only listens, and is over once it acts again', async () => {
  const { learner, listensOnly } = await start(undefined, 3_000);
  const learned = vi.fn();
  void learner.whenLearned.then(learned);
  await pass(2_999);
  expect([learner.step, listensOnly]).toEqual([null, []]);
  await pass(1);
  expect([learner.step?.gesture, listensOnly]).toEqual(['one', [true]]);
  learner.stop();
  // The stop also takes the phone 3,000 ms, and whenLearned may not resolve before that.
  await pass(2_999);
  expect(learned).not.toHaveBeenCalled();
  await pass(1);
  expect(listensOnly).toEqual([true, false]);
  expect(learned).toHaveBeenCalledOnce();
});

it('never begins where it was stopped before the phone listened', async () => {
  const { learner, listensOnly } = await start(undefined, 3_000);
  learner.stop();
  await pass(60_000);
  // By the time the phone listens there is already a map, so no step opens.
  expect([learner.step, learner.done, listensOnly]).toEqual([null, [], [true, false]]);
});

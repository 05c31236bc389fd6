/*
 * Checks how headset test runs are stored, listed and cleared, against a store that lives in
 * memory. Runs go in as objects, are written as one JSON text and are read back from that text on
 * each question. So a comparison with `run(...)` also proves that the way to JSON and back loses
 * nothing.
 */
import { expect, it } from 'vitest';
import { HeadsetTestRun } from './HeadsetTestRun.ts';
import { PressSummary } from './PressSummary.ts';
import { TheTestResults } from './TheTestResults.ts';

/**
 * The minute gives both the time and the marked count, so runs of the same test can still be told
 * apart.
 */
const run = (test: string, minute: number, more: Partial<HeadsetTestRun> = {}): HeadsetTestRun => ({
  test,
  at: new Date(Date.UTC(2025, 2, 7, 9, minute)),
  summary: { ...PressSummary.of([]), marked: minute },
  session: null,
  detail: null,
  ...more,
});

/**
 * Holds a single text whatever the key. `isKept` says yes each time, so `add` raises no notice
 * about missing room.
 */
function storeHolding(text: string | null) {
  return {
    text,
    getStringValue() {
      return this.text;
    },
    async setStringValue(_key: string, value: string) {
      this.text = value;
    },
    isKept: () => true,
  };
}

it('keeps the newest fifty runs of all tests together, until they are cleared', async () => {
  const results = new TheTestResults(storeHolding(null));
  const quick = run('quick', 0, { session: 'K7', detail: { end: 'finished' } });
  // Even minutes go to talk5 and odd ones to free, 25 each. The quick run is the 51st and pushes
  // out minute 0, a talk5 run: 24 of those remain, and free at minute 1 is now the oldest.
  for (let minute = 0; minute < 50; minute++) await results.add(run(minute % 2 ? 'free' : 'talk5', minute));
  await results.add(quick);
  expect([results.all().length, results.all()[0]]).toEqual([50, quick]);
  expect(results.all().at(-1)).toEqual(run('free', 1));
  expect(results.of('talk5').length).toBe(24);
  expect([...results.latest().values()]).toEqual([quick, run('free', 49), run('talk5', 48)]);
  await results.clear();
  expect(results.all()).toEqual([]);
});

it('loses only the damaged runs, also when another is added', async () => {
  const sound = HeadsetTestRun.toJson(run('talk5', 1));
  const summary = PressSummary.toJson(run('talk5', 1).summary);
  // Each entry breaks at another depth: no object at all, no time, a time that is no date, a word
  // for a count, and a list for a count inside a tally.
  const damaged = [
    'no run',
    { ...sound, at: undefined },
    { ...sound, at: 'yesterday' },
    { ...sound, summary: { ...summary, marked: 'many' } },
    { ...sound, summary: { ...summary, outcomes: { talk_started: [] } } },
  ];
  const results = new TheTestResults(storeHolding(JSON.stringify([...damaged, sound])));
  expect(results.all()).toEqual([run('talk5', 1)]);
  // Adding writes back what `all` could read, so the damaged entries are gone from the store as
  // well.
  await results.add(run('free', 2));
  expect(results.all()).toEqual([run('free', 2), run('talk5', 1)]);
});

// Among these are JSON that breaks off and JSON that is sound but holds an object where a list
// belongs.
it.each(['', '{"test":', '{}'])('begins anew where the store holds %j', async (text) => {
  const results = new TheTestResults(storeHolding(text));
  expect(results.all()).toEqual([]);
  await results.add(run('free', 2));
  expect(results.all()).toEqual([run('free', 2)]);
});

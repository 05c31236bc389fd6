import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { HeadsetTestRun } from '../runs/HeadsetTestRun.ts';
import { PressSummary } from '../runs/PressSummary.ts';
import { TheTestResults } from '../runs/TheTestResults.ts';
import { LongerTests } from './LongerTests.ts';

/** A run of this test that ended so many minutes past nine. */
export const ranAt = (minute: number, test: string, counts: object): HeadsetTestRun => ({
  test,
  at: new Date(2026, 2, 7, 9, minute),
  summary: PressSummary.fromJson({ ...counts }),
  session: null,
  detail: null,
});

/** What the log says of presses with these outcomes, one after the other. */
export const pressesWith = (...outcomes: string[]): LiveDebugEvent[] =>
  outcomes.map((outcome, index) => ({
    seq: index + 1,
    t: new Date(2026, 2, 7, 9, 0, 2 * index).getTime(),
    cat: 'headset',
    name: 'press_outcome',
    lvl: 'info',
    corr: null,
    data: { n: index + 1, outcome, ms: 180 + index },
  }));

/** The newest run comes first. */
export async function testsAfter(...runs: HeadsetTestRun[]): Promise<LongerTests> {
  const stored = new Map<string, string>();
  const results = new TheTestResults({
    getStringValue: (key) => stored.get(key) ?? null,
    setStringValue: async (key, value) => void stored.set(key, value),
    isKept: () => true,
  });
  for (const run of runs.toReversed()) await results.add(run);
  return new LongerTests(results, () => false);
}

/** One of them runs, and its presses had these outcomes. The log knows nothing of it. */
export async function testsWhile(id: string, ...outcomes: string[]): Promise<LongerTests> {
  return Object.defineProperties(await testsAfter(), {
    running: { value: HeadsetTest.byId(id) },
    rows: { value: pressesWith(...outcomes) },
  });
}

/*
 * Checks the two judgements that a found position passes through. `after` decides whether it
 * replaces the place held in `OwnPlace.now`, and `inSteps` decides whether a follower hears of it.
 * Places lie due north of one hut, and a fake clock drives the throttling.
 */
import { Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fixAt } from './fixAt.fixture.ts';
import { OwnPlace } from './OwnPlace.ts';

const minute = 60_000;
const hut = { latitude: 54.5, longitude: -3.1 };
/**
 * A degree of latitude is about 111,195 m, so metres north become degrees by one division.
 */
const north = (metres: number) => ({ ...hut, latitude: hut.latitude + metres / 111_195 });

beforeEach(() => {
  vi.useFakeTimers();
  // All tests share this subject, and a fix left in it could make `after` refuse the first place
  // of the next test.
  OwnPlace.now.next(null);
});
afterEach(() => void vi.useRealTimers());

// Walking adds 84 m a minute to the earlier accuracy: 840 m after 10 minutes can't make up for a
// mast's 5,000 m, but 5,124 m after 61 can. At 25 m/s, four minutes add 6,000 m.
it.each<[found: string, metres: number, accuracy: number, minutes: number, before: object, takesIt: boolean]>(
  [
    ['an exact place', 30, 50, 0, {}, true],
    ['a better one', 3000, 2000, 0, { accuracyMetres: 5000 }, true],
    ['a rough one right after an exact one', 700, 800, 0.5, {}, false],
    ['the same later, since they may have walked on', 700, 800, 2, {}, true],
    ['a mast', 4400, 5000, 10, {}, false],
    ['a mast once they may have walked as far as it is wrong', 4400, 5000, 61, {}, true],
    ['a mast from a car', 4400, 5000, 4, { metresPerSecond: 25 }, true],
    ['a mast so far off that they were driven', 12_000, 5000, 2, {}, true],
    ['a mast after the clock was set back by a day', 4400, 5000, -1440, {}, true],
  ],
)(
  '%s, %i m off and to ±%i m, %d minutes after: %j, %s',
  (_, metres, accuracyMetres, minutes, more, takesIt) => {
    const before = fixAt({ ...hut, ...more });
    const found = fixAt({ ...north(metres), accuracyMetres, at: new Date(Date.now() + minutes * minute) });
    OwnPlace.after(before);
    expect(OwnPlace.after(found)).toBe(takesIt ? found : before);
    expect(OwnPlace.now.value).toBe(takesIt ? found : before);
  },
);

describe('whoever follows it', () => {
  // Two such masts are apart only beyond 2 × (5,000 + 5,000) = 20,000 m, so 6,000 m is no step and
  // 25,000 m is one.
  const masts = [0, 4000, 6000, 25_000].map((metres) => ({ metres, accuracy: 5000 }));
  const better = [5000, 2000].map((accuracy) => ({ metres: accuracy, accuracy }));
  const aroundAnExactOne = [9, 700, 9, 700].map((accuracy) => ({ metres: accuracy - 9, accuracy }));

  it.each([
    [
      'moves no shorter than that',
      false,
      [0, 20, 24, 26].map((metres) => ({ metres, accuracy: 9 })),
      [0, 26],
    ],
    ['no move from mast to mast, unless they were driven', false, masts, [0, 25_000]],
    ['a better place', false, better, [5000, 2000]],
    ['a rough place after an exact one', false, aroundAnExactOne, [0, 691, 0, 691]],
    ['no such place where somebody looks for them', true, aroundAnExactOne, [0]],
  ] as const)('hears of %s', (_, keepsTheExact, places, expected) => {
    const found = new Subject<ReturnType<typeof fixAt>>();
    const told: number[] = [];
    const steps = OwnPlace.inSteps({ metres: 25, seconds: 10, keepsTheExact });
    found.pipe(steps).subscribe(({ latitude }) => told.push(Math.round((latitude - hut.latitude) * 111_195)));
    for (const { metres, accuracy } of places) {
      found.next(fixAt({ ...north(metres), accuracyMetres: accuracy }));
      // Lets the throttle time run out, so that the comparison with the last accepted place alone
      // decides what is told.
      vi.advanceTimersByTime(10_000);
    }
    expect(told).toEqual(expected);
  });
});

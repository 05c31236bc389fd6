/*
 * Checks what CurrentPlace.read answers for a new fix, a remembered one, none at all and a
 * refusal, with a simulated device for each row.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { CurrentPlace } from './CurrentPlace.ts';

const here = { latitude: 54.3, longitude: 10.1 };
const before = { latitude: 53, longitude: 9 };

afterEach(() => void vi.useRealTimers());

it.each<[Partial<LocationInTest>, object]>([
  [
    { now: here, before },
    { outcome: 'ok', fix: here },
  ],
  [
    { now: 'searching', before },
    { outcome: 'ok', fix: before },
  ],
  [{ now: 'searching' }, { outcome: 'failed' }],
  [
    { now: 'nowhere', before },
    { outcome: 'ok', fix: before },
  ],
  [{ now: 'nowhere' }, { outcome: 'failed' }],
  [{ now: here, permission: 'denied' }, { outcome: 'refusedForGood' }],
])('with %j it is %j', async (device, place) => {
  // The clock is replaced before the read begins, so that its timers are simulated. The read is
  // awaited after the clock has moved; awaited earlier, a searching device would hold up the test.
  vi.useFakeTimers();
  Object.assign(new LocationInTest(), device);
  const read = CurrentPlace.read();
  await vi.advanceTimersByTimeAsync(16_000);
  expect(await read).toMatchObject(place);
});

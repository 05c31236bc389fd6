/*
 * Checks `Directions` under fake timers, with a location that the test sets by hand: one run from
 * a failed start to the stop, and one where the stop overtakes the start.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { Directions } from './Directions.ts';

const valley = { latitude: 46.9, longitude: 11.2 };
const ridge = { latitude: 47, longitude: 11.3 };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('follows the person, keeps the last good position, and reads no more once stopped', async () => {
  const location = new LocationInTest();
  const directions = new Directions();
  await directions.start();
  expect(directions.state.value).toMatchObject({
    isOn: false,
    message: 'This device would not say where it is just now.',
  });

  location.now = valley;
  await directions.start();
  // The first refresh replaces `valley` with `ridge`. The second finds no position, and `ridge`
  // has to stay without a message.
  for (const now of [ridge, 'nowhere'] as const) {
    location.now = now;
    await vi.advanceTimersByTimeAsync(4000);
    expect(directions.state.value).toMatchObject({ isOn: true, myPlace: ridge, message: '' });
  }
  // From a mast.
  location.now = { ...valley, accuracy: 5000 };
  // A reading this rough must not replace `ridge`.
  await vi.advanceTimersByTimeAsync(4000);
  expect(directions.state.value.myPlace).toMatchObject(ridge);
  directions.stop();
  // No timer left means that `stop` cleared the interval.
  expect([directions.state.value.myPlace, vi.getTimerCount()]).toEqual([null, 0]);
});

it('starts nothing when it was stopped while the position was being read', async () => {
  new LocationInTest().now = valley;
  const directions = new Directions();
  // Not awaited, so that `stop` raises the turn while the read is pending.
  const first = directions.start();
  directions.stop();
  expect(await first).toBeNull();
  await vi.advanceTimersByTimeAsync(0);
  expect([directions.state.value.isOn, vi.getTimerCount()]).toEqual([false, 0]);
});

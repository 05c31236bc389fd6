import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { appLifecycle } from './appLifecycle.ts';
import { LocationInTest } from './LocationInTest.fixture.ts';
import { PositionFix } from './PositionFix.ts';
import { lastKnownPosition, readPosition, watchPosition } from './readPosition.ts';

const summit = { latitude: 54.5, longitude: -3.2 };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['granted', summit, { fix: { ...summit, accuracyMetres: 9, heading: null } }],
  ['granted', 'nowhere', { fix: null, why: 'notFound' }],
  ['granted', 'searching', { fix: null, why: 'notFound' }],
  ['denied', summit, { fix: null, why: 'refused' }],
  ['prompt', summit, { fix: null, why: 'refused' }],
] as const)('asks nobody by itself: permission %s, device %j', async (permission, now, reading) => {
  const device = Object.assign(new LocationInTest(), { permission, now, before: summit });
  const read = readPosition({ accuracy: 'medium', timeout: 6_000 });
  await vi.advanceTimersByTimeAsync(6_000);
  expect(await read).toMatchObject(reading);
  // Without permission even the place from before stays hidden: the answer is null, so its
  // latitude is undefined.
  expect((await lastKnownPosition())?.latitude).toBe(permission === 'granted' ? 54.5 : undefined);
  expect(device.questions).toBe(0);
});

// An answer at 5999 ms still leads to a search. At 6000 the time is up, so even a yes gives
// `notFound` and starts none.
it.each([
  ['granted', 5_999, undefined, 1],
  ['denied', 5_999, 'refused', 0],
  ['granted', 6_000, 'notFound', 0],
] as const)('a question that is %s after %i of 6000 ms', async (answer, after, why, searches) => {
  const device = Object.assign(new LocationInTest(), { permission: 'prompt', now: summit });
  const read = readPosition({ accuracy: 'high', timeout: 6_000, mayAsk: true });
  await vi.advanceTimersByTimeAsync(after);
  device.personAnswers(answer);
  await vi.advanceTimersByTimeAsync(0);
  expect((await read).why).toBe(why);
  // Asking through the browser also requests a position, but without high accuracy. Counting only
  // exact ones leaves the reading's own search.
  const exact = device.searches.filter(({ enableHighAccuracy }) => enableHighAccuracy);
  expect([device.questions, exact.length, vi.getTimerCount()]).toEqual([1, searches, 0]);
});

it("falls back on a running watch's fix, but not on one from before the app was out of sight", async () => {
  Object.assign(new LocationInTest(), { permission: 'granted', now: 'searching' });
  const startWatch = vi.fn((_tell: (position: unknown) => void) => 1);
  Object.assign(navigator.geolocation, { watchPosition: startWatch, clearWatch() {} });
  const watching = watchPosition({ accuracy: 'medium' }).subscribe();
  await vi.advanceTimersByTimeAsync(0);
  // Plays the browser: calls the success callback that the watch handed over, which puts the fix
  // into `watched`.
  startWatch.mock.lastCall?.[0]({ coords: summit, timestamp: Date.now() });
  async function read() {
    const reading = readPosition({ accuracy: 'medium', timeout: 6_000 });
    await vi.advanceTimersByTimeAsync(6_000);
    return reading;
  }

  expect((await read()).fix).toMatchObject(summit);
  // Leaving `resumed` deletes the watch's fix, so the next reading has nothing to fall back on.
  appLifecycle.next('paused');
  appLifecycle.next('resumed');
  expect((await read()).why).toBe('notFound');
  watching.unsubscribe();
});

it.each([-10, 10])(
  'tells the age of a place whose satellites are %i minutes ahead of the device',
  async (minutes) => {
    const device = new LocationInTest();
    const foundAt = Date.now() + minutes * 60_000;
    device.now = device.before = { ...summit, foundAt };
    const { fix } = await readPosition({ accuracy: 'high' });
    expect(PositionFix.isSure(fix)).toBe(true);
    // Five minutes later the place must still bear the time at which it was found, neither the
    // present one nor `foundAt`.
    await vi.advanceTimersByTimeAsync(300_000);
    expect((await lastKnownPosition())?.at).toEqual(fix?.at);
  },
);

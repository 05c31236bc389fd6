/*
 * Pins down how long the search for a position may last and which position it settles for, on a
 * fake clock with a simulated device. A table crosses what the device reports with what was stored
 * earlier. Two further cases follow: a clock set back mid-search, and a better fix that comes
 * after a coarse one.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import { whereTheyAre } from './whereTheyAre.ts';

const now = { latitude: 1, longitude: 1 };
const before = { latitude: 2, longitude: 2, foundAt: Date.now() };
/**
 * Two minutes old, so it is expected as "from before", while the fresh one above still counts as
 * live.
 */
const longAgo = { ...before, foundAt: Date.now() - 120_000 };
const stored = { lat: 3, lng: 3, at: null };

// Columns: device, stored place, milliseconds until it settles, result. The latitude names the
// source: 1 is the device now, 2 its earlier fix, 3 the stored place. So a slow search with a
// fresh earlier fix gives "2 live" after 2000.
it.each<[string, Partial<LocationInTest>, typeof stored | null, number, string | null]>([
  ['a fix comes', { now, before }, stored, 0, '1 live'],
  ['only a mast is in reach', { now: { ...now, accuracy: 5000 }, before }, stored, 0, '2 live'],
  ['nothing but a mast is ever in reach', { now: { ...now, accuracy: 5000 } }, stored, 2000, '1 live'],
  ['nothing but a mast is known at all', { now: { ...now, accuracy: 5000 } }, null, 8000, '1 live'],
  ['the search is slow', { now: 'searching', before }, stored, 2000, '2 live'],
  ['they were found long ago', { now: 'searching', before: longAgo }, stored, 2000, '2 from before'],
  ['the search is slow and nothing is known', { now: 'searching' }, null, 8000, null],
  ['location is refused', { now, permission: 'denied' }, stored, 0, '3 from before'],
  ['location is refused and nothing is known', { now, permission: 'denied' }, null, 0, null],
  ['nobody answers the question', { now, permission: 'prompt' }, stored, 8000, '3 from before'],
])('settles in time when %s', async (_, device, storedPlace, takes, expected) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  Object.assign(new LocationInTest(), device);
  vi.spyOn(ComingAndGoing, 'lastKnownPlace').mockReturnValue(storedPlace);
  const began = Date.now();
  // The time is read as the promise settles, so advancing beyond that doesn't count.
  const found = whereTheyAre().then((position) => [
    position && `${position.latitude} ${position.isLive ? 'live' : 'from before'}`,
    Date.now() - began,
  ]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await found).toEqual([expected, takes]);
});

it('keeps nobody waiting whose clock is set back during the search', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  new LocationInTest();
  vi.spyOn(ComingAndGoing, 'lastKnownPlace').mockReturnValue(null);
  const mast = { coords: { ...now, accuracy: 5000 }, timestamp: Date.now() } as GeolocationPosition;
  vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockImplementation((found) => {
    setTimeout(found, 5000, mast);
  });
  const settled = vi.fn();
  void whereTheyAre().then(settled);
  await vi.advanceTimersByTimeAsync(5000);
  // Moves the date but no pending timer; the mast's timestamp now lies an hour ahead.
  vi.setSystemTime(Date.now() - 3_600_000);
  await vi.advanceTimersByTimeAsync(5000);
  expect(settled).toHaveBeenCalledWith({ ...now, at: expect.any(Date), isLive: true });
});

it('gives the satellites the seconds that there are, once a mast has answered', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const device = Object.assign(new LocationInTest(), {
    now: { latitude: 1.04, longitude: 1, accuracy: 5000 },
  });
  const found = whereTheyAre();
  await vi.advanceTimersByTimeAsync(5000);
  // At five seconds, within the eight that the table allows at most.
  device.moveTo(now);
  expect(await found).toMatchObject({ ...now, isLive: true });
  // A watch left behind would keep the device locating.
  expect(device.watches.size).toBe(0);
});

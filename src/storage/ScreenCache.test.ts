/*
 * Takes a cache for two entries through eviction, expiry and a clock that is set back.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { ScreenCache } from './ScreenCache.ts';

afterEach(() => {
  vi.useRealTimers();
});

it('forgets what is too old, and the oldest when it is full', () => {
  vi.useFakeTimers();
  const cache = new ScreenCache<string>(2, 600_000);
  cache.write('1', 'Ada');
  cache.write('2', 'Ben');
  vi.advanceTimersByTime(1000);
  // Writing again moves '1' behind '2', so the third key pushes out '2'.
  cache.write('1', 'Ada L.');
  cache.write('3', 'Cem');
  expect([cache.read('1'), cache.read('2'), cache.read('3')]).toEqual(['Ada L.', null, 'Cem']);

  // An age of exactly the maximum still counts as fresh.
  vi.advanceTimersByTime(600_000);
  expect(cache.read('1')).toBe('Ada L.');
  vi.advanceTimersByTime(1);
  expect(cache.read('1')).toBeNull();
  // '3' is as old, but entries expire only when read.
  expect(cache.length).toBe(1);

  cache.write('4', 'Dee');
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(cache.read('4')).toBeNull();
});

/*
 * Drives the wait with fake timers and hand-fed lifecycle states. Answers are collected in one
 * list, so a missing entry means that the wait is still open.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { TheRightMomentToAsk } from './TheRightMomentToAsk.ts';

afterEach(() => {
  vi.useRealTimers();
  appLifecycle.next('resumed');
});

it('waits until the app has been on screen for a moment, and not for ever', async () => {
  const store = await memoryPrefs();
  vi.spyOn(BootstrapRouteGuard, 'hasRoutableSignedInAccount').mockReturnValue(true);
  vi.useFakeTimers();
  const results: boolean[] = [];
  const wait = () => void TheRightMomentToAsk.wait(() => true, store).then((result) => results.push(result));
  const after = (ms: number) => vi.advanceTimersByTimeAsync(ms).then(() => results);

  wait();
  await after(500);
  appLifecycle.next('paused');
  await after(10_000);
  appLifecycle.next('resumed');
  // The 500 ms before the pause count for nothing: the full 900 ms run anew from the second
  // 'resumed'.
  expect(await after(899)).toEqual([]);
  expect(await after(1)).toEqual([true]);

  appLifecycle.next('paused');
  wait();
  // Patience runs from the call, so 179 s leave it open and the 180th ends it with false.
  expect(await after(179_000)).toEqual([true]);
  expect(await after(1_000)).toEqual([true, false]);
});

// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ServerClock } from '../../../account/requests/ServerClock.ts';
import { useCountdown } from './useCountdown.ts';

const hour = 3_600_000;

beforeEach(() => void vi.useFakeTimers());
// Real time has to be back before the clock hears of it. ServerClock is shared, and would
// otherwise carry the hours of one test into the next.
afterEach(() => {
  vi.useRealTimers();
  ServerClock.heard(null, new Date().toUTCString());
});

// The device's clock is set off by the hours while the server names the true time. The picture
// must still end ten seconds on: one second is left after nine, and the call comes once at ten.
it.each([0, 1, -1])('runs to the end that the server has named on a clock that is %i h fast', (hours) => {
  // Cut to whole seconds, because toUTCString drops the milliseconds and the two clocks would
  // otherwise differ by a fraction.
  const now = Math.floor(Date.now() / 1000) * 1000;
  vi.setSystemTime(now + hours * hour);
  ServerClock.heard(null, new Date(now).toUTCString());
  const timeIsUp = vi.fn();
  const timing = { photoExpiresAt: new Date(now + 10_000), photoTtlSeconds: 10 };
  const { result } = renderHook(() => useCountdown(timing, timeIsUp));
  expect(result.current).toBe(10);
  act(() => vi.advanceTimersByTime(9_000));
  expect([result.current, timeIsUp.mock.calls.length]).toEqual([1, 0]);
  act(() => vi.advanceTimersByTime(1_000));
  expect([result.current, timeIsUp.mock.calls.length]).toEqual([0, 1]);
});

// With no end named by the server, the time runs from the drawing. Going by the device's clock
// alone would add the hour by which it was set back.
it('shows no picture for longer when the clock is set back meanwhile', () => {
  const timeIsUp = vi.fn();
  const drawnAt = Date.now();
  renderHook(() => useCountdown({ photoExpiresAt: null, photoTtlSeconds: 10 }, timeIsUp, drawnAt));
  vi.setSystemTime(drawnAt - hour);
  act(() => vi.advanceTimersByTime(10_000));
  expect(timeIsUp).toHaveBeenCalledOnce();
});

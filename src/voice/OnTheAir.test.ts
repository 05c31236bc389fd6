/*
 * Checks that an arriving voice runs out by elapsed time, whatever the wall clock says.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { OnTheAir } from './OnTheAir.ts';

it.each([0, 1, -1])(
  'counts a voice whose end was never told for two and a half minutes, also when the clock is set by %i h',
  (hours) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const air = new OnTheAir();
    air.hold('mei', 'voiceArriving');
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    vi.advanceTimersByTime(149_000);
    // Of 150,000 ms, 149,000 have gone. At exactly 150,000 the voice no longer counts.
    expect([[...air.held()], air.lookAgainIn]).toEqual([['voiceArriving'], 1000]);
    vi.advanceTimersByTime(1000);
    expect([...air.held()]).toEqual([]);
  },
);

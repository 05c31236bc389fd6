import { afterEach, beforeEach, vi } from 'vitest';

/** For tests: time only passes by the returned function, in seconds, and no trace is printed. */
export function timeInTest(): (seconds?: number) => Promise<unknown> {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'debug').mockReturnValue();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  return (seconds = 1) => vi.advanceTimersByTimeAsync(seconds * 1000);
}

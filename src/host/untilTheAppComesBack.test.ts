/*
 * Plays three courses a user may take on fake timers, and checks when the wait ends and that it
 * leaves no timer behind.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { appLifecycle } from './appLifecycle.ts';
import { untilTheAppComesBack } from './untilTheAppComesBack.ts';

describe('untilTheAppComesBack', () => {
  beforeEach(() => {
    vi.useFakeTimers();
    // Each wait has to begin with the app on screen, whatever state the row before left.
    appLifecycle.next('resumed');
  });
  afterEach(() => vi.useRealTimers());

  it.each([
    ['the user never left', [], 3000],
    ['the user came back', ['hidden', 'resumed'], 0],
    ['the user stays away', ['hidden'], 30 * 60_000],
  ] as const)('ends when %s', async (_when, states, after) => {
    const back = vi.fn();
    void untilTheAppComesBack().then(back);
    for (const state of states) appLifecycle.next(state);

    // With 3000, nothing may have ended after 2999 ms, and one more ends it. With 0, the return
    // itself has ended it before any time passes.
    await vi.advanceTimersByTimeAsync(Math.max(0, after - 1));
    expect(back).toHaveBeenCalledTimes(after === 0 ? 1 : 0);
    await vi.advanceTimersByTimeAsync(1);
    expect(back).toHaveBeenCalledOnce();
    expect(vi.getTimerCount()).toBe(0);
  });
});

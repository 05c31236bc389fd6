/*
 * Runs Startup on fake time, with hooks that do nothing unless a test replaces them, and reads the
 * outcome from its state. The first group covers the work before the first screen: when it counts
 * as slow, when as failed, and what a rejected step shows. The second covers the version question:
 * how long run waits for it, what a late or failed answer does, and when it is put again. Tests
 * that look in between start run without awaiting it and move the clock themselves.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AppUpdateAnswer } from '../reporting/updates/AppUpdateAnswer.ts';
import { Startup, type StartupHooks } from './Startup.ts';

const required = new AppUpdateAnswer({ needed: true, must: true });
const offered = new AppUpdateAnswer({ needed: true });
const nothing = AppUpdateAnswer.empty;

/**
 * Resolves with the value once the fake clock has moved this far. Nothing happens until a test
 * advances the time.
 */
const later = <T>(milliseconds: number, value: T) =>
  new Promise<T>((resolve) => setTimeout(resolve, milliseconds, value));

/**
 * The given hooks are spread last, so they win over the defaults here. The default answer is the
 * empty one, which lets the app open, and phase reads the state anew at each call.
 */
function startupWith(hooks: Partial<StartupHooks>) {
  const report = vi.fn();
  const startup = new Startup({
    work: async () => {},
    afterWork: () => {},
    askWhetherWeMayOpen: async () => nothing,
    somethingMustGoOn: () => false,
    report,
    ...hooks,
  });
  return { startup, report, phase: () => startup.state.value.phase };
}

// Fake time lets waits of up to 200 s pass at once, and moves Date along with the timers.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('the start', () => {
  it('says when it takes long, and takes it back when the work ends', async () => {
    const { startup, phase } = startupWith({ work: () => later(25_000, undefined) });
    void startup.run();
    // The limit is 20_000 ms: one millisecond before it nothing is said, and the next one sets
    // slow. The work then ends at 20_000 + 5_000 = 25_000 ms.
    await vi.advanceTimersByTimeAsync(19_999);
    expect(startup.state.value.slow).toBe(false);
    await vi.advanceTimersByTimeAsync(1);
    expect(startup.state.value.slow).toBe(true);
    await vi.advanceTimersByTimeAsync(5_000);
    expect(startup.state.value).toMatchObject({ slow: false, phase: 'ready' });
    expect(phase()).toBe('ready');
  });

  it('fails after 110 s, naming the step that did not end, and goes on should it end after all', async () => {
    const { startup, report, phase } = startupWith({
      work: async (nextStep) => {
        nextStep('loading its parts');
        // The limit for failing is 20_000 + 90_000 = 110_000 ms. Another 90_000 ms bring the clock
        // to 200_000, where this work ends and run goes on to open the app.
        await later(200_000, undefined);
      },
    });
    void startup.run();
    await vi.advanceTimersByTimeAsync(109_999);
    expect(phase()).toBe('settingUp');
    await vi.advanceTimersByTimeAsync(1);
    expect(startup.state.value.failure).toBe('While loading its parts: This step did not end.');
    expect(report).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(90_000);
    expect(phase()).toBe('ready');
  });

  it('shows the failure of a step', async () => {
    // No step was named before the rejection, so the message carries the initial step, "starting".
    const { startup, phase } = startupWith({ work: () => Promise.reject(new Error('no room on the disk')) });
    await startup.run();
    expect(phase()).toBe('failed');
    expect(startup.state.value.failure).toBe('While starting: no room on the disk');
    // A failed start isn't revived by coming back: lookAgainOnReturn does nothing unless the phase
    // is ready or stopped.
    await startup.lookAgainOnReturn();
    expect(phase()).toBe('failed');
  });
});

describe('the version question', () => {
  // The last two columns are the phases at 3_000 and 4_000 ms. An answer after 1_000 ms is in
  // time, and an offered update stops the app as a required one does. One after 4_000 ms finds the
  // app already open, and then just the required update stops it.
  it.each([
    ['in time, required', required, 1_000, 'stopped', 'stopped'],
    ['in time, offered', offered, 1_000, 'stopped', 'stopped'],
    ['late, required', required, 4_000, 'ready', 'stopped'],
    ['late, offered', offered, 4_000, 'ready', 'ready'],
  ])('answered %s', async (_when, answer, delay, at3s, at4s) => {
    const { startup, phase } = startupWith({ askWhetherWeMayOpen: () => later(delay, answer) });
    void startup.run();
    await vi.advanceTimersByTimeAsync(3_000);
    expect(phase()).toBe(at3s);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(phase()).toBe(at4s);
  });

  it('has gone out before the work is done, and is not waited for anew after it', async () => {
    // The 3_000 ms count from the start of run, so 2_000 ms of work leave 1_000 for the question.
    // Counted from the end of the work, the app would open at 5_000 and this would still find it
    // setting up.
    const { startup, phase } = startupWith({
      work: async () => later(2_000, undefined),
      askWhetherWeMayOpen: () => new Promise(() => {}),
    });
    void startup.run();
    await vi.advanceTimersByTimeAsync(3_000);
    expect(phase()).toBe('ready');
  });

  it('never keeps the app from opening when it fails', async () => {
    const { startup, phase } = startupWith({
      askWhetherWeMayOpen: () => Promise.reject(new Error('offline')),
    });
    await startup.run();
    expect(phase()).toBe('ready');
  });

  it('is asked again on return, 30 s after the last time', async () => {
    // The first answer goes to run, the others to the returns that ask. The one after 29_000 ms
    // asks nothing and uses none up.
    const answers = [nothing, required, offered, nothing];
    const ask = vi.fn(async () => answers.shift() ?? nothing);
    const { startup, phase } = startupWith({ askWhetherWeMayOpen: ask });
    await startup.run();
    const returnAfter = async (milliseconds: number) => {
      vi.advanceTimersByTime(milliseconds);
      await startup.lookAgainOnReturn();
      return phase();
    };
    expect(await returnAfter(29_000)).toBe('ready');
    expect(ask).toHaveBeenCalledTimes(1);
    expect(await returnAfter(1_000)).toBe('stopped');
    expect(await returnAfter(30_000)).toBe('stopped');
    // The offered update neither opens the stopped app nor replaces the required answer on show.
    // It takes an answer with nothing to say to open it again.
    expect(startup.state.value.answer).toBe(required);
    expect(await returnAfter(30_000)).toBe('ready');
  });

  it('leaves an SOS or a call alone, and stops the app at a later return', async () => {
    let somethingRuns = true;
    const { startup, phase } = startupWith({
      askWhetherWeMayOpen: async () => required,
      somethingMustGoOn: () => somethingRuns,
    });
    await startup.run();
    expect(phase()).toBe('ready');
    // The flag falls after the first pass, so the first return still finds something running and
    // the second doesn't. Each pass moves on 30_000 ms, as a return before that would not ask.
    for (const then of ['ready', 'stopped']) {
      vi.advanceTimersByTime(30_000);
      await startup.lookAgainOnReturn();
      expect(phase()).toBe(then);
      somethingRuns = false;
    }
  });

  it('from the gate replaces the answer, and an offered update may be passed by', async () => {
    const answers = [required, offered];
    const { startup, phase } = startupWith({ askWhetherWeMayOpen: async () => answers.shift() ?? nothing });
    await startup.run();
    // No time has passed since run asked: the gate isn't held to the 30 s between returns.
    await startup.askAgainFromTheGate();
    expect(startup.state.value).toMatchObject({ phase: 'stopped', answer: offered });
    startup.carryOnWithoutUpdating();
    expect(phase()).toBe('ready');
  });
});

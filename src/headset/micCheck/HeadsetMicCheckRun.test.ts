/*
 * Drives whole checks on a fake clock against a pretend phone whose press counter the tests raise.
 * begin opens the run and returns that phone, so a test can change it while the run is polling.
 * The tests then compare the progress, the stored verdict and the number of stops.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HeadsetMicCheckRun } from './HeadsetMicCheckRun.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * `phone` is one mutable object that state hands out again and again, so a change to `seen` or
 * `isOurs` shows at the next poll.
 */
function begin({ headset = 'Ridge 200' as string | null, answer = 'ready', linkUp = true } = {}) {
  const phone = { linkUp, seen: 0, isOurs: true };
  const stop = vi.fn(async () => phone);
  const remember = vi.fn(async () => {});
  const run = new HeadsetMicCheckRun(
    { start: async () => answer, state: async () => (phone.isOurs ? phone : null), stop },
    { connectedBluetoothHeadset: async () => headset, rememberHeadsetMicCheck: remember },
  );
  void run.open();
  return { run, phone, stop, remember };
}

// Times are milliseconds from the start. The link is noticed at about 250, the stillness lasts to
// about 3250, and a tap takes 1500 to settle. So the press at 2000 falls into the stillness, those
// at 7000 and 8000 count for one tap, and the one at 20000 comes after the third tap's ten seconds
// have run out, before 19000.
it.each<[string, boolean, Record<number, number>]>([
  ['seen', true, { 4000: 1, 7000: 1, 10000: 1 }],
  ['no_link', false, {}],
  ['closes_by_itself', true, { 2000: 1 }],
  ['not_one_per_tap', true, { 4000: 1, 7000: 1, 8000: 1 }],
  ['not_seen', true, { 4000: 1, 7000: 1, 20000: 1 }],
])('comes to the verdict %s, stores it and stops the check', async (why, linkUp, pressesAt) => {
  const { run, phone, stop, remember } = begin({ linkUp });
  for (const [at, presses] of Object.entries(pressesAt))
    setTimeout(() => (phone.seen += presses), Number(at));
  await vi.advanceTimersByTimeAsync(30_000);
  const verdict = expect.objectContaining({ why, ok: why === 'seen' });
  expect(run.progress.value).toEqual({ stage: 'done', verdict });
  expect(remember).toHaveBeenCalledExactlyOnceWith('Ridge 200', verdict);
  expect(stop).toHaveBeenCalledOnce();
});

it.each([
  [{ headset: null }, 'no_headset'],
  [{ answer: 'busy' }, 'busy'],
  [{ answer: 'something new' }, 'error'],
])('says why it cannot start with %o', async (phone, reason) => {
  const { run } = begin(phone);
  // No timer is involved yet; advancing by 0 just lets the pending promises settle.
  await vi.advanceTimersByTimeAsync(0);
  expect(run.progress.value).toEqual({ stage: 'cannot', reason });
});

it('judges no headset whose check a call has ended', async () => {
  const { run, remember, phone } = begin();
  await vi.advanceTimersByTimeAsync(5000);
  phone.isOurs = false;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(run.progress.value).toEqual({ stage: 'cannot', reason: 'busy' });
  expect(remember).not.toHaveBeenCalled();
});

it('judges no headset whose check was cancelled', async () => {
  const { run, stop, remember } = begin();
  await vi.advanceTimersByTimeAsync(5000);
  await run.close();
  await vi.advanceTimersByTimeAsync(30_000);
  // The one stop comes from close itself; with the poll ended, nothing leads to finish and a
  // second stop.
  expect([stop.mock.calls.length, remember.mock.calls]).toEqual([1, []]);
});

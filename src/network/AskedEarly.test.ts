/*
 * Runs on a fake clock to show that `ask` uses up an early answer, and that an old or failed one
 * leads to a new question.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AskedEarly } from './AskedEarly.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('gives an early answer to the first who asks, unless it is old or has failed by then', async () => {
  const question = vi.fn<() => Promise<string>>();
  const asked = new AskedEarly(question);
  const says = (answer: string) => question.mockResolvedValueOnce(answer);

  says('early');
  asked.askEarly();
  says('later');
  expect([await asked.ask(), await asked.ask()]).toEqual(['early', 'later']);

  says('early');
  asked.askEarly();
  // The limit is exclusive, so an answer aged exactly 10,000 ms is already too old.
  vi.advanceTimersByTime(10_000);
  says('fresh');
  expect(await asked.ask()).toBe('fresh');

  question.mockRejectedValueOnce(new Error('no network yet'));
  asked.askEarly();
  // Lets the rejection handler run, which drops the failed answer before `ask`.
  await vi.advanceTimersByTimeAsync(0);
  says('the network is there');
  expect(await asked.ask()).toBe('the network is there');
});

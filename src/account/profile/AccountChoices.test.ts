/*
 * Checks that a choice made without network is sent again once the page has restarted.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../AccountInTest.fixture.ts';
import { AccountChoices } from './AccountChoices.ts';

it('tells the server after a restart what it has yet to take', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const account = await AccountInTest.start();
  account.answer = () => noNetwork;
  void AccountChoices.choose(account.store, 'calls_on_channel', false);
  await vi.advanceTimersByTimeAsync(100);
  account.answer = () => answerWith({});
  // Drops the vain tries, so only requests after the restart are compared.
  account.asked.length = 0;
  await account.killThePage();
  // Well short of the 5,000 ms retry pause, so the waiting loop's own retry can't account for the
  // request.
  await vi.advanceTimersByTimeAsync(100);
  expect(account.asked).toEqual([
    {
      path: '/profile/accepts-calls-on-channel',
      body: expect.objectContaining({ accepts_calls_on_channel: false }),
    },
  ]);
});

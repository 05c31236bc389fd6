/*
 * Runs the poll on a fake clock and counts the addresses posted to a stubbed Worker, through a
 * working line, a sleep, silence, a lost network and the end of the visit. The phases build on
 * each other, so their order matters.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { Connectivity } from '../../network/Connectivity.ts';
import { newDevice } from '../session/newDevice.fixture.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { knockWhileSilent } from './knockWhileSilent.ts';
import { LastAnswers } from './LastAnswers.ts';

it('knocks every 5 seconds while nothing is answered, and not on a line that works or after a sleep', async () => {
  const knocks: string[] = [];
  vi.stubGlobal(
    'Worker',
    class {
      postMessage = (address: string) => knocks.push(address);
    },
  );
  const network = vi.spyOn(Connectivity, 'current').mockReturnValue('mobile');
  const { store } = await newDevice();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const visit = new AccountVisit({ scopeId: 'harbour:ada', accountId: 'ada', serverId: 'harbour' });
  const answers = LastAnswers.of(visit);
  const pass = async (seconds: number, isAnswered: boolean) => {
    knocks.length = 0;
    for (let second = 0; second < seconds; second++) {
      // The second passes before its answer is noted, so a look that falls on it still sees the
      // previous answer.
      await vi.advanceTimersByTimeAsync(1_000);
      if (isAnswered) answers.cameAt = Date.now();
    }
    return knocks.length;
  };
  knockWhileSilent(visit, store);

  expect(await pass(59, true)).toBe(0);
  // The next look comes before anything is answered.
  vi.setSystemTime(Date.now() + 600_000);
  expect(await pass(60, true)).toBe(0);
  // Twelve looks fall in this minute. The first finds an answer one second old, the second is the
  // first to find silence, and the other ten knock.
  expect(await pass(60, false)).toBe(10);
  expect(new Set(knocks)).toEqual(new Set(['https://harbour.example/api/customer/v1/config']));
  network.mockReturnValue('none');
  expect(await pass(60, false)).toBe(0);
  network.mockReturnValue('mobile');
  visit.end();
  expect(await pass(60, false)).toBe(0);
});

/*
 * Checks which call endTheLostCall picks from a faked history, judged by the requests that reach
 * the account. A single match is ended; with none or several, no request to end follows.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { CustomerCallService } from './CustomerCallService.ts';
import { endTheLostCall, type WhomItRings } from './endTheLostCall.ts';

const direct = { call_id: '7', peer_id: 3 };
const group = { call_id: '8', kind: 'group', peers: [{ user_id: 3 }, { user_id: 4 }] };

// The group has peers 3 and 4. Asking 3, 4 and 5 covers both, asking 3 and 5 misses 4, and asking
// 3 alone looks for a call that is no group.
it.each<[WhomItRings, object[], string[]]>([
  // One could not be reached.
  [[3, 4, 5], [group], ['/calls/8/end']],
  [null, [group], ['/calls/8/end']],
  [[3, 5], [group], []],
  [[3], [group], []],
  // Nobody knows which.
  [[3], [direct, { ...direct, call_id: '9' }], []],
])('ends the call to %j that lost its answer, and no other (%#)', async (whom, calls, ended) => {
  const account = await AccountInTest.start();
  const { visit } = account;
  const at = new Date().toISOString();
  account.answer = () => answerWith({ calls: calls.map((call) => ({ ...call, outgoing: true, at })) });
  await endTheLostCall(new CustomerCallService({ visit }), visit, { whom, pressedAt: Date.now() });
  // The first request is the one for the history.
  expect(account.asked.slice(1).map(({ path }) => path)).toEqual(ended);
});

it('ends it also on a device whose clock is ten minutes ahead', async () => {
  const account = await AccountInTest.start();
  const { visit } = account;
  const now = new Date();
  account.answer = () => {
    const calls = [{ ...direct, outgoing: true, at: now.toISOString() }];
    return { data: { ok: true, data: { calls } }, headers: { date: now.toUTCString() } };
  };
  // pressedAt is read after this, so it lies ten minutes past the call's own time; the two match
  // only once that time is converted to this device's clock.
  vi.setSystemTime(now.getTime() + 600_000);
  onTestFinished(() => void vi.useRealTimers());
  await endTheLostCall(new CustomerCallService({ visit }), visit, { whom: [3], pressedAt: Date.now() });
  expect(account.asked.at(-1)?.path).toBe('/calls/7/end');
});

import { expect, it } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { CustomerCallService } from './CustomerCallService.ts';
import { endTheLostCall, type WhomItRings } from './endTheLostCall.ts';

const direct = { call_id: '7', outgoing: true, peer_id: 3 };
const group = { call_id: '8', outgoing: true, kind: 'group', peers: [{ user_id: 3 }, { user_id: 4 }] };

it.each<[WhomItRings, object[], string[]]>([
  [[3], [direct], ['/calls/7/end']],
  [[3, 4, 5], [group], ['/calls/8/end']],
  [null, [group], ['/calls/8/end']],
  [[3], [{ ...direct, peer_id: 4 }], []],
  [[3], [{ ...direct, outgoing: false }], []],
  [[3], [{ ...direct, secondsAgo: 60 }], []],
  [[3], [direct, { ...direct, call_id: '9' }], []],
  [[3, 5], [group], []],
])('a call to %j that lost its answer ends, and no other (%#)', async (whom, calls, ended) => {
  const account = await AccountInTest.start();
  const pressedAt = Date.now();
  const listed = calls.map((call) => {
    const { secondsAgo = 0 } = call as { secondsAgo?: number };
    return { ...call, at: new Date(pressedAt - secondsAgo * 1000).toISOString() };
  });
  account.answer = () => answerWith({ calls: listed });
  const { visit } = account;
  await endTheLostCall(new CustomerCallService({ visit }), visit, { whom, pressedAt });
  expect(account.asked.slice(1).map(({ path }) => path)).toEqual(ended);
});

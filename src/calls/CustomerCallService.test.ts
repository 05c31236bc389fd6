/*
 * Runs the service against an account server that is played here: a test sets what it answers,
 * then checks the requests it got and what the service made of the answers. One service without a
 * visit of its own serves every test, so its requests go to whichever account is in force, started
 * anew before each. Retries and timeouts run on a clock that moves only as the tests pass time, in
 * seconds.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { timeInTest } from '../channel/session/timeInTest.fixture.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { LinkReading } from '../network/LinkWatch.ts';
import { CustomerCallService } from './CustomerCallService.ts';
import { WhoIsRinging } from './records/WhoIsRinging.ts';

const pass = timeInTest();
const service = new CustomerCallService();
let api: AccountInTest;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  api = await AccountInTest.start();
});

// Blank or useless input is left out of the body: a reason of spaces, a page before id 0, a
// reading that isn't connected. Encoding turns the slashes and the question mark of an id into
// text, so it stays one segment.
it.each<[() => Promise<unknown>, string, object]>([
  [() => service.reject('7', ' Driving '), '7/reject', { reason: 'Driving' }],
  [() => service.reject('../../auth/logout?', ' '), '..%2F..%2Fauth%2Flogout%3F/reject', {}],
  [() => service.state('7', LinkReading.unknown), '7/state', {}],
  [
    () => service.state('7', { ...LinkReading.unknown, connected: true }),
    '7/state',
    { link: { quality: 'good', protocol: '' } },
  ],
  [() => service.history(0), 'history', {}],
  [
    () => service.startConversationGroup(4, 'group'),
    'group/start-conversation',
    { scope: 'group', group_id: 4 },
  ],
])('asks as the server expects it (%#)', async (ask, path, body) => {
  await ask();
  expect(api.asked).toEqual([{ path: `/calls/${path}`, body: { ...body, session_token: 'cvses_ada' } }]);
});

it('sends nothing for an id that is no segment of a path', async () => {
  // Encoding leaves dots as they are, and throws on half a surrogate pair, so such ids are dropped
  // before any request.
  for (const id of ['', '..', '\ud800']) expect(await service.state(id)).toBeNull();
  expect(api.asked).toEqual([]);
});

it("tries three times, but never with the next account's session", async () => {
  api.answer = () => (api.asked.length === 3 ? answerWith({ status: 'answered' }) : noNetwork);
  const answered = service.answer('7');
  // Three tries have two waits of 600 ms between them, which makes 1.2 s.
  await pass(1.2);
  expect(await answered).toMatchObject({ status: 'answered' });
  const ended = service.end('7');
  await pass(0.5);
  // The first try of the ending is the fourth request. Its visit was noted at the start, so once
  // that is over no fifth follows, and the result is null.
  await api.switchTo('ben');
  await pass(5);
  expect([await ended, api.asked.length]).toEqual([null, 4]);
});

it.each(['end', 'reject', 'answer'] as const)('tells "%s" until the server hears it', async (word) => {
  api.answer = () => ({ status: 502, data: '<html>' });
  const told = word === 'answer' ? service.answer('7') : service[word]('7');
  await pass(60);
  // That it knows of no such call is an answer, too.
  api.answer = () => ({ status: 404, data: {} });
  await pass(6);
  expect(await told).toBeNull();
  const { length } = api.asked;
  expect(length).toBeGreaterThan(10);
  await pass(60);
  expect(api.asked).toHaveLength(length);
});

it('sends again soon what a dead line has swallowed', async () => {
  const isSwallowed = api.holdNextAnswer();
  void service.end('7');
  // A try is given up after 10 s, so by 12 s the second is out.
  await pass(12);
  await isSwallowed;
  expect(api.asked).toHaveLength(2);
});

// A refusal keeps its own code, while a lost answer may mean a ringing call. In the last row the
// room serves as id, and the three peers are counted for the name, though two were asked.
it.each<[FakeAnswer, object]>([
  [
    { status: 403, data: { error: { code: 'customer_group_call_off' } } },
    { call: null, error: 'customer_group_call_off' },
  ],
  [noNetwork, { call: null, error: 'nobody_knows' }],
  [{ status: 501 }, { call: null, error: 'call_failed' }],
  [answerWith({ peers: [] }), { call: null, error: 'call_failed' }],
  [
    answerWith({ rtc_room: 'r', peers: [1, 2, 3] }),
    {
      call: { callId: 'r', rtcRoom: 'r', status: 'answered', peerName: 'Group call with 3 people' },
      error: null,
    },
  ],
])('gives a call or a code (%#)', async (answer, result) => {
  vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  api.answer = () => answer;
  expect(await service.startGroup([1, 2])).toMatchObject(result);
});

// A call that is named but can't be read counts as not reachable, unlike a plain null, which says
// that nothing rings.
it.each<[FakeAnswer, string, boolean]>([
  [answerWith({ call: null }), 'nothing ringing', true],
  [answerWith({ call: { call_id: 7, status: 'ringing' } }), '7 ringing', true],
  [answerWith({ call: { call_id: 7, status: 'cancelled' } }), '7 cancelled', true],
  [answerWith({ call: { peer_id: 'x' } }), 'could not ask (unreadable)', false],
  [{ status: 500 }, 'could not ask (bad answer 500)', false],
  [noNetwork, 'could not ask (noNetwork)', false],
])('says what rings only when the server does (%#)', async (answer, text, reachable) => {
  api.answer = () => answer;
  const who = await service.incoming();
  expect([WhoIsRinging.toText(who), who.reachable]).toEqual([text, reachable]);
});

it('gives the very same past calls for the same answer, so that none is drawn anew', async () => {
  api.answer = () => ({ data: JSON.stringify({ ok: true, data: { calls: [{ call_id: '7' }] } }) });
  const before = await service.history();
  expect(before).toMatchObject({ entries: [{ callId: '7' }] });
  // Compares identity, not content: an equal copy would fail here.
  expect(await service.history()).toBe(before);
});

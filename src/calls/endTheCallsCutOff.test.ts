import { beforeEach, expect, it } from 'vitest';
import { answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CallFlow } from './CallFlow.ts';
import type { CallStart } from './CustomerCallService.ts';
import { CallNotifications } from './notices/CallNotifications.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { noteTheDecline } from './notices/writtenRing.ts';
import { OngoingCall } from './OngoingCall.ts';
import { CallState } from './records/CallState.ts';
import { callsInTest, wireCall } from './screen/CallsInTest.fixture.ts';

let here: Awaited<ReturnType<typeof callsInTest>>;
beforeEach(async () => {
  here = await callsInTest();
});

const unanswered = () => new Promise<never>(() => {});
const brokeOff = ['Your call with Mei broke off.'];
/** Without what the killed page still says here. */
const said = () => here.told().filter((text) => text.includes('broke off'));

async function beOnACall(incoming: boolean): Promise<CallFlow> {
  const flow = here.open(incoming);
  here.call = wireCall('answered');
  if (incoming) void flow.answer();
  await here.pass(1000);
  expect(flow.isUp).toBe(true);
  return flow;
}

it.each<[string, () => unknown, number, string[]]>([
  ['they are on a call that they placed', () => beOnACall(false), 1, brokeOff],
  ['they are on a call that they have answered', () => beOnACall(true), 1, brokeOff],
  ['they have hung up', async () => void (await beOnACall(false)).hangUp(), 1, []],
  ['it rings at the other side', () => here.open(false), 1, []],
  // It rings here anew, or they are on it with their other device.
  ['it rings here', () => here.open(true), 0, []],
  ['their answer is on its way', () => void here.open(true).answer(), 0, []],
])(
  'leaves nobody in a call with nobody when the page is killed while %s',
  async (_when, act, ended, words) => {
    const { answer } = here.api;
    here.api.answer = (path) =>
      /end|answer$/.test(path) && !here.call.status.startsWith('a') ? unanswered() : answer(path);
    await act();
    await here.api.killThePage();
    here.api.asked.length = 0;
    here.api.answer = answer;
    await here.api.killThePage();
    await here.pass(0);
    expect([here.asked('end'), said()]).toEqual([ended, words]);
    for (const { id } of AppNotifications.instance.showing.value) AppNotifications.instance.remove(id);
    await here.api.killThePage();
    await here.pass(0);
    expect(here.asked('end')).toBe(ended);
  },
);

/** Gives the server's answer to it. */
function callMei(): (named: CallStart) => void {
  const call = CallState.toBePlaced({ peer_id: 3, peer_name: 'Mei' });
  let theyAnswer = (_late: CallStart) => {};
  const answer = new Promise<CallStart>((resolve) => {
    theyAnswer = resolve;
  });
  void CallFlow.begin(call, { incoming: false }).place(() => answer);
  return theyAnswer;
}

const mayRingOn = ['Your call to Mei broke off. It may still be ringing there.'];

it.each<[string, number, number | null, number, string[]]>([
  ['ends the one that the server had placed meanwhile', 60_000, 5_000, 1, []],
  ['leaves one alone that they have placed with another device since', 60_000, 50_000, 0, []],
  ['says that it may ring on where the history names none', 10_000, null, 0, mayRingOn],
  ['says nothing once it rings no more', 60_000, null, 0, []],
])('after a page that was killed before the server had named their call, %s', async (...given) => {
  const [, openedAfter, later, ended, words] = given;
  const pressedAt = Date.now();
  const theyAnswer = callMei();
  const at = new Date(pressedAt + (later ?? 0)).toISOString();
  const placed = { call_id: '7', peer_id: 3, outgoing: true, at };
  here.api.answer = () => answerWith({ calls: later === null ? [] : [placed] });
  await here.pass(openedAfter);
  OngoingCall.instance.flow = null;
  await here.api.killThePage();
  await here.pass(0);
  expect([here.asked('end'), said()]).toEqual([ended, words]);
  theyAnswer({ call: null, error: null });
});

it.each([
  ['none', ['7'], []],
  ['the lost one alone', ['7', '6'], ['/calls/6/end']],
])('ends %s while they call the same person again', async (_which, listed, ended) => {
  callMei();
  here.api.answer = () => noNetwork;
  OngoingCall.instance.flow = null;
  await here.api.killThePage();
  await here.pass(500);
  const nameIt = callMei();
  const at = new Date().toISOString();
  const calls = listed.map((call_id) => ({ call_id, peer_id: 3, outgoing: true, at }));
  here.api.answer = (path) => answerWith(path.endsWith('/history') ? { calls } : here.call);
  // The history may know of it before they do.
  await here.pass(1000);
  nameIt({ call: CallState.fromJson(here.call), error: null });
  await here.pass(10_000);
  expect(here.api.asked.map(({ path }) => path).filter((path) => path.endsWith('/end'))).toEqual(ended);
});

it.each([
  ['joins the call', 5_000, ['microphone', 'inCall']],
  // The caller has given up, or they are on it with their other device.
  ['leaves it alone later', 60_000, ['free']],
])('after a page that was killed over an answer, %s', async (_what, later, held) => {
  const { answer } = here.api;
  here.api.answer = unanswered;
  void here.open(true).answer();
  await here.pass(later);
  await here.api.killThePage();
  await OngoingCall.instance.flow?.step('end');

  here.api.answer = answer;
  here.call = wireCall('answered');
  IncomingCallWatch.of(here.api.visit).start(here.api.visit);
  await here.pass(1000);
  expect(here.held()).toEqual(held);
});

it.each<[string, () => unknown, string[]]>([
  ['have turned that call down since', () => noteTheDecline(prefs(), '7'), []],
  [
    'answer a newer one',
    async () => {
      here.call = wireCall('ringing', { call_id: '8' });
      await CallNotifications.instance.showIncoming(CallState.fromJson(here.call) ?? expect.unreachable());
      await here.api.store.setStringValue('call_notice_pending_action', 'answer|8');
    },
    ['/calls/8/answer'],
  ],
])('sends no answer again over which the page was killed when they %s', async (_what, act, answered) => {
  const { answer } = here.api;
  here.api.answer = unanswered;
  void here.open(true).answer();
  await here.pass(5_000);
  await here.api.killThePage();
  await OngoingCall.instance.flow?.step('end');
  await act();

  here.api.asked.length = 0;
  here.api.answer = answer;
  IncomingCallWatch.of(here.api.visit).start(here.api.visit);
  await here.pass(1000);
  const paths = here.api.asked.map(({ path }) => path);
  expect(paths.filter((path) => path.endsWith('/answer'))).toEqual(answered);
  await here.api.killThePage();
  expect(prefs().keys().join()).not.toContain('unfinished_answer_7');
});

/*
 * Plays whole calls through `CallFlow`, `OngoingCall` and `CallLauncher` against a server that the
 * fixture imitates. `here.call` is how the server sees the call, `here.api.answer` replaces its
 * replies, and `hold` keeps one reply back so that a press, a poll or another call can overtake
 * it. After `here.pass` has moved the time on, the tests compare what the phone holds, which pages
 * are open, what was told and which requests went out. `here` is made anew before each test, but
 * the flows go through shared singletons such as `OngoingCall.instance`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { dismissPushedPages, openPages } from '../ui/pages/openPages.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CallFlow } from './CallFlow.ts';
import { CallLauncher } from './CallLauncher.ts';
import { noCallsOnAChannel } from './noCallsOnAChannel.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { onTheValleyChannel } from './onTheValleyChannel.fixture.ts';
import { CallPage } from './screen/CallPage.tsx';
import { callsInTest, wireCall } from './screen/CallsInTest.fixture.ts';
import { callQuestions } from './screen/callQuestions.tsx';
import { calls } from './start.ts';

let here: Awaited<ReturnType<typeof callsInTest>>;
beforeEach(async () => {
  here = await callsInTest();
});

const open = (incoming: boolean) => here.open(incoming);

/** The next request waits for the answer that is given to the result. */
async function hold(begin: () => unknown) {
  // Has to come before `begin`, or the request would already have its usual answer.
  const held = here.api.holdNextAnswer();
  // Callers write `void flow.answer()` where the promise itself needs the held reply: waiting for
  // it here would never end.
  await begin();
  return held;
}

it('hangs up at once, and a poll that says "answered" afterwards opens no microphone', async () => {
  const flow = open(false);
  await here.pass(0);
  expect(here.held()).toEqual(['ringback', 'ringing']);
  // While a call rings it is polled every 700 ms, so the reply kept back is that of the first
  // poll.
  const answerThePoll = await hold(() => here.pass(700));
  await hold(() => void flow.hangUp());
  expect(here.held()).toEqual(['free']);

  // `ask` finds the flow at its end when this arrives and drops the reply before `hear` can make a
  // connected call of it.
  answerThePoll(answerWith(wireCall('answered')));
  await here.pass(900);
  expect([here.held(), openPages.value]).toEqual([['free'], []]);
});

it('is not set back to ringing by a poll that the answer overtook', async () => {
  const flow = open(true);
  const answerThePoll = await hold(() => here.pass(700));
  here.call = wireCall('answered');
  await flow.answer();
  // This reply was asked for before the answer. `hear` ignores a ringing state once the call is
  // up; otherwise the older news would replace the newer.
  answerThePoll(answerWith(wireCall('ringing')));
  await here.pass(0);
  expect([flow.state.value.call.status, here.held()]).toEqual(['answered', ['microphone', 'inCall']]);
});

it('opens no microphone for a call that was answered somewhere else, and leaves that call alone', async () => {
  open(true);
  // `mayBeOnIt` starts as false on the side that is rung. An answered call must then be on another
  // device, and `tellTheServer` sends no end, which would cut that one off.
  here.call = wireCall('answered');
  await here.pass(1600);
  expect([here.held(), openPages.value, here.asked('end')]).toEqual([['free'], [], 0]);
});

it.each([
  ['begins the call', 'answered', 'the reply to the answer got lost', 'wifi', ['microphone', 'inCall'], 1],
  ['closes', 'cancelled', 'the reply to the answer got lost', 'wifi', ['free'], 0],
  // That is their other device, whose microphone is open.
  ['closes', 'answered', 'the answer never left', 'none', ['free'], 0],
] as const)('%s once a poll says "%s" and %s', async (_what, status, _why, network, held, pages) => {
  // The network decides what a lost request means. On wifi the answer may have landed, so
  // "answered" can be this device's own doing; with none it can't have left, so the same word
  // closes the call.
  vi.spyOn(Connectivity, 'current').mockReturnValue(network);
  const flow = open(true);
  here.api.answer = () => noNetwork;
  void flow.answer();
  await here.pass(31_000);
  // Half a minute of failed answers changes nothing that they see: it still rings, its page stays,
  // and no warning comes up yet.
  expect([here.held(), openPages.value.length, here.told()]).toEqual([['ringing'], 1, []]);
  // Only the answer goes on failing from here. The polls get through again, so it is a poll that
  // settles the call.
  here.api.answer = (path) => (path.endsWith('/answer') ? noNetwork : answerWith(wireCall(status)));
  await here.pass(2000);
  expect([here.held(), openPages.value.length, here.told()]).toEqual([held, pages, []]);
  const asked = here.asked('answer');
  await here.pass(20_000);
  // `isWanted` turns false as soon as the stage is no longer `answering`, which stops the repeats.
  // One more request is allowed for.
  expect(here.asked('answer')).toBeLessThanOrEqual(asked + 1);
});

it.each([0, 1, -1])(
  'says that an answer did not get through after as long as a call can ring, and not when the clock is set by %i h',
  async (hours) => {
    const flow = open(true);
    here.api.answer = () => noNetwork;
    void flow.answer();
    await here.pass(10_000);
    // `answer` measures its limit with `performance.now()`, which doesn't follow the system clock.
    // With `Date.now()`, an hour forward would give up at once and an hour back would go on far
    // too long.
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    // 10 s and 40 s make 50 s, still within the limit. The next 16 s lead to 66 s, which is past
    // it.
    await here.pass(40_000);
    expect(here.told()).toEqual([]);
    await here.pass(16_000);
    expect(here.told()).toEqual([expect.stringContaining('could not be answered')]);
    expect([here.held(), openPages.value]).toEqual([['free'], []]);
  },
);

it.each([
  ['has taken it', 'answered', 1],
  ['has not', 'declined', 0],
])('can be declined while the answer is on its way, whether the server %s', async (_what, status, ends) => {
  const flow = open(true);
  const letItLand = await hold(() => void flow.answer());
  // The reply to the reject carries this state. "answered" is not over, so `tellTheServer` sends
  // an end after it; "declined" is over, and the reject was enough.
  here.call = wireCall(status);
  void flow.hangUp();
  expect(here.held()).toEqual(['free']);
  // `answer` looks at `isWanted` again after its wait, so this late success can't bring a declined
  // call up.
  letItLand(answerWith(wireCall('answered')));
  await here.pass(900);
  expect([here.held(), openPages.value]).toEqual([['free'], []]);
  expect([here.asked('reject'), here.asked('end')]).toEqual([1, ends]);
});

it('leaves nobody waiting when the page is taken away from a call that is not up', async () => {
  open(false);
  // `pageGoes` ends a call that is not up yet. The one who placed it has `mayBeOnIt` from the
  // start, so the server is told.
  dismissPushedPages();
  await here.pass(0);
  expect([here.held(), here.asked('end')]).toEqual([['free'], 1]);
});

it.each([
  [answerWith(wireCall('answered')), 1],
  [noNetwork, 1],
])('leaves nobody waiting whose call made way while the answer was on its way (%#)', async (reply, ends) => {
  vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  const flow = open(true);
  const letItLand = await hold(() => void flow.answer());
  // Call 8 takes the phone while the first flow still waits inside `answer`. What is held
  // afterwards has to be call 8's ringback.
  CallFlow.begin({ ...flow.call, callId: '8' }, { incoming: false });
  letItLand(reply);
  await here.pass(0);
  // Both replies lead to one end. A lost reply on wifi may hide an answer that landed, and the
  // caller would then sit in a call with nobody.
  expect([here.held(), here.asked('end')]).toEqual([['ringback', 'ringing'], ends]);
});

it.each([
  ['up', answerWith(wireCall('answered')), true],
  ['up', answerWith(wireCall('missed')), false],
  ['up', noNetwork, true],
  ['calling', noNetwork, false],
])('keeps a second call out only while the first goes on (%#)', async (stage, answer, isBusy) => {
  // An outgoing call that begins as answered is up at once; one that begins as ringing stays at
  // `calling`.
  here.call = wireCall(stage === 'up' ? 'answered' : 'ringing');
  open(false);
  here.api.answer = () => answer;
  // A dead line counts differently by stage: a call that is up keeps its place, one that only
  // calls gives way. The phone must be free exactly when a second call is let in.
  expect([await OngoingCall.instance.keepsOutAnother(), here.held().includes('free')]).toEqual([
    isBusy,
    !isBusy,
  ]);
});

it('hands a group call that nobody has joined yet to the bar, muted as it was', async () => {
  // One has joined and the other still rings. The call is up by then, so taking its page away
  // leaves it running, unlike a ring to one colleague.
  here.call = wireCall('answered', {
    is_group: true,
    participants: [{ state: 'joined' }, { state: 'ringing' }],
  });
  open(false).toggleMute();
  dismissPushedPages();
  await here.pass(0);
  const { callId, muted } = OngoingCall.instance;
  expect([callId, muted.value]).toEqual(['7', true]);

  CallPage.returnToTheCall();
  // A second return must not put another page on top of the first.
  CallPage.returnToTheCall();
  expect(openPages.value).toHaveLength(1);
  void OngoingCall.instance.hangUp();
  await here.pass(900);
  expect([here.held(), openPages.value]).toEqual([['free'], []]);
});

it.each([
  ['one colleague', {}],
  ['a group', { is_group: true, participants: [{ state: 'joined' }, { state: 'joined' }] }],
])('lets nobody hear who muted themselves while it rang, in a call to %s', async (_whom, answered) => {
  // A group's call counts as answered from its beginning, though nobody has joined; a call to one
  // colleague rings first. Both are muted before anybody else is on.
  const isGroup = 'is_group' in answered;
  here.call = wireCall(isGroup ? 'answered' : 'ringing', { is_group: isGroup });
  open(false).toggleMute();
  here.call = wireCall('answered', answered);
  await here.pass(2000);
  const { callId, muted } = OngoingCall.instance;
  expect([callId, muted.value]).toEqual(['7', true]);
  await OngoingCall.instance.hangUp();
  // `OngoingCall` is shared by all calls, so a mute left behind would silence the next one.
  expect(muted.value).toBe(false);
});

it('lets the next call begin unmuted, also where a bad line had freed the phone for it', async () => {
  const flow = open(false);
  here.api.answer = () => noNetwork;
  // The flow is only `calling`, so the dead line makes it give up the phone here.
  await OngoingCall.instance.keepsOutAnother();
  // A press that comes too late, on a flow that has lost the phone, must not leave a mute for the
  // next call.
  flow.toggleMute();
  void flow.hangUp();
  expect([here.held(), OngoingCall.instance.muted.value]).toEqual([['free'], false]);
});

it.each([
  ['still rings', wireCall('ringing')],
  ['is a group that nobody has joined', wireCall('answered', { is_group: true })],
])('is hung up from elsewhere while it %s', async (_what, call) => {
  here.call = call;
  open(false);
  // Three seconds later the page has closed too, and the end was still sent only once.
  await here.pass(2000);
  await OngoingCall.instance.hangUp();
  await here.pass(3000);
  expect([here.held(), openPages.value, here.asked('end')]).toEqual([['free'], [], 1]);
});

it('says before a call that the other one takes none while on a channel', async () => {
  // Saying no keeps both presses from placing anything, so the test sees just what the question
  // was given.
  const place = vi.spyOn(callQuestions, 'place').mockResolvedValue(false);
  noCallsOnAChannel(AccountVisit.current.value).add(3);
  await CallLauncher.confirmAndCall('Mei', 3);
  await CallLauncher.confirmAndCall('Jonas', 2);
  // The second value says whether the person is on a channel: 3 was added to that set, 2 was not.
  expect(place.mock.calls).toEqual([
    ['Mei', true],
    ['Jonas', false],
  ]);
});

it('leads back into the call that they are on, also when the question whether it goes on gets lost', async () => {
  here.call = wireCall('answered');
  open(false);
  dismissPushedPages();
  await here.pass(0);
  // A call that is up stays busy when nobody can say how it stands, so the press leads to its page
  // and the question is skipped.
  here.api.answer = () => noNetwork;
  const place = vi.spyOn(callQuestions, 'place').mockResolvedValue(false);
  await CallLauncher.confirmAndCall('Mei', 3);
  expect([here.held(), openPages.value.length, here.told()]).toEqual([['microphone', 'inCall'], 1, []]);
  expect(place).not.toHaveBeenCalled();
  void OngoingCall.instance.hangUp();
  // Nothing is awaited in between: the phone is free at once, even though the server can't be
  // reached.
  expect(here.held()).toEqual(['free']);
});

it.each([
  ['names it', { at: 1000 }, 1],
  ['names an earlier one', { at: -5000 }, 0],
  ['names one to somebody else', { at: 1000, peer_id: 4 }, 0],
])('ends the call whose answer got lost where the history %s', async (_what, { at, ...more }, ends) => {
  vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  const letItFail = await hold(() => void CallLauncher.confirmAndCall('Mei', 3));
  // `at` is counted from the press: 1000 is a second after it, -5000 five seconds before, which
  // can't be the call just placed.
  const placed = { call_id: '9', peer_id: 3, outgoing: true, at: new Date(Date.now() + at).toISOString() };
  here.api.answer = () => answerWith({ calls: [{ ...placed, ...more }] });
  // Lets two seconds go by before the failure, so that a call dated one second after the press
  // already lies in the past.
  await here.pass(2000);
  letItFail(noNetwork);
  await here.pass(0);
  expect(here.told()).toEqual([expect.stringContaining('may be ringing')]);
  expect(here.api.asked.filter(({ path }) => path === '/calls/9/end')).toHaveLength(ends);
});

it('has its page while a slow server takes it', async () => {
  vi.spyOn(callQuestions, 'startGroup').mockResolvedValue(true);
  const letItStart = await hold(() => void CallLauncher.confirmAndStartGroup([3, 4]));
  expect([here.held(), openPages.value.length]).toEqual([['ringing'], 0]);
  await here.pass(5000);
  // The page is there and its polls run, but `ask` sends nothing while the stage is `placing`, as
  // there is no id to ask about.
  expect([here.held(), openPages.value.length, here.asked('state')]).toEqual([['ringing'], 1, 0]);
  letItStart(answerWith({ group_room: 'call-7', peers: [3, 4] }));
  await here.pass(0);
  expect([here.held(), openPages.value.length]).toEqual([['microphone', 'inCall'], 1]);
  void OngoingCall.instance.hangUp();
});

it.each<[string, () => unknown]>([
  ['they hang up', () => OngoingCall.instance.hangUp()],
  ['the account makes way', () => calls.makingWay?.ongoingCall?.()],
  ['its page is taken away', () => dismissPushedPages()],
])('ends as soon as the server has named it, where %s before that', async (_what, end) => {
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  const letItStart = await hold(() => void CallLauncher.confirmAndCall('Mei', 3));
  // Gives the page time to come up, since the last case takes it away.
  await here.pass(2000);
  void end();
  await here.pass(0);
  expect(here.held()).toEqual(['free']);
  // `isPlaced` notes the id even though the flow is over, then stops. `tellTheServer` was waiting
  // for that id and can now end call 7.
  letItStart(answerWith(wireCall('ringing')));
  await here.pass(900);
  expect([here.held(), openPages.value, here.told()]).toEqual([['free'], [], []]);
  expect(here.api.asked.filter(({ path }) => path === '/calls/7/end')).toHaveLength(1);
});

it('places one call, however often a button is pressed while a slow server takes it', async () => {
  const place = vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  const { answer } = here.api;
  const letItStart = await hold(() => void CallLauncher.confirmAndCall('Mei', 3));
  const refused = { status: 409, data: { ok: false, error: { code: 'customer_call_already_active' } } };
  // A second start would be refused and told about, so the empty list below shows that the second
  // press sent none.
  here.api.answer = (path) => (path.endsWith('/start') ? refused : answer(path));
  await CallLauncher.confirmAndCall('Mei', 3);
  expect([here.told(), here.asked('start'), place.mock.calls.length]).toEqual([[], 1, 1]);
  letItStart(answerWith(wireCall('ringing')));
  await here.pass(0);
  expect([here.told(), here.held(), openPages.value.length]).toEqual([[], ['ringback', 'ringing'], 1]);
});

it('rings for somebody who is called by the one whom they call, and says nothing over it', async () => {
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  const refused = { status: 409, data: { ok: false, error: { code: 'customer_call_already_active' } } };
  const { answer } = here.api;
  here.api.answer = (path) => (path.endsWith('/start') ? refused : answer(path));
  // The one who rings is Mei herself, so the refusal turns into her ring, without a word about the
  // call that was not placed.
  await CallLauncher.confirmAndCall('Mei', 3);
  expect([here.held(), openPages.value.length, here.told()]).toEqual([['ringtone', 'ringing'], 1, []]);
});

it('says that their own call was not placed when somebody else rings in that moment', async () => {
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  const letItStart = await hold(() => void CallLauncher.confirmAndCall('Diego', 4));
  // The ring is found while their own start is still held, and takes the phone from it. Diego is
  // not the one who rings, so this time they are told.
  await IncomingCallWatch.of(here.api.visit).look(here.api.visit);
  letItStart({ status: 409, data: { ok: false, error: { code: 'customer_call_already_active' } } });
  await here.pass(0);
  expect([here.held(), here.told()]).toEqual([
    ['ringtone', 'ringing'],
    ['Your call was not placed: another one came in.'],
  ]);
});

it('rings for them before the server has refused their own call, too', async () => {
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  const letItStart = await hold(() => void CallLauncher.confirmAndCall('Mei', 3));
  await IncomingCallWatch.of(here.api.visit).look(here.api.visit);
  const rings = [['ringtone', 'ringing'], 1, []];
  expect([here.held(), openPages.value.length, here.told()]).toEqual(rings);
  letItStart({ status: 409, data: { ok: false, error: { code: 'customer_call_already_active' } } });
  await here.pass(2000);
  // The late refusal must change nothing: no second page, no notice, and the ringtone goes on.
  expect([here.held(), openPages.value.length, here.told()]).toEqual(rings);
});

it('places no second call, and no group call of one', async () => {
  await CallLauncher.confirmAndStartGroup([3]);
  open(true);
  await CallLauncher.confirmAndCall('Mei', 3);
  expect(here.told()).toEqual([
    'Pick at least two people for a group call.',
    'Finish the call you are on first.',
  ]);
  expect(here.asked('start')).toBe(0);
});

it('says each time that a call on another device is in the way', async () => {
  here.api.answer = () => ({ status: 409, data: { error: { code: 'customer_call_already_active' } } });
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  for (let press = 0; press < 2; press++) {
    AppNotifications.instance.somethingWasPressed();
    await CallLauncher.confirmAndCall('Mei', 3);
    expect(here.told()).toEqual([expect.stringContaining('on another device')]);
    // With the first notice gone, the second round can pass only if a new one is shown.
    AppNotifications.instance.remove(AppNotifications.instance.showing.value[0]?.id ?? -1);
  }
});

it.each([
  ['customer_call_not_while_on_channel', 'This person does not take calls while they are on a channel.'],
  ['something_new', 'Could not place the call.'],
])('offers the channel back when the server refuses with %s', async (code, said) => {
  const leaveTheChannel = vi.fn();
  OneVoicePath.instance.hooks = { ...onTheValleyChannel, leaveTheChannel };
  here.api.answer = () => ({ status: 409, data: { ok: false, error: { code } } });
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  // The first press is answered with staying, the second with leaving.
  vi.spyOn(callQuestions, 'leaveToCall').mockResolvedValueOnce(false).mockResolvedValue(true);

  await CallLauncher.confirmAndCall('Mei', 3);
  // Whoever stays keeps the channel, and no start is sent.
  expect([leaveTheChannel.mock.calls, here.asked('start')]).toEqual([[], 0]);
  await CallLauncher.confirmAndCall('Mei', 3);
  expect(here.told()).toEqual([said, 'Go back to Valley?']);
});

it('is rung again after a call that the other side ended, however soon somebody has called back and given up', async () => {
  here.call = wireCall('answered');
  open(false);
  await here.pass(0);
  expect(here.held()).toEqual(['microphone', 'inCall']);
  // No time passes for a poll to bring this. The next press asks how call 7 stands, learns of its
  // end and lets call 8 in.
  here.call = wireCall('ended');
  here.api.answer = (path) =>
    answerWith(
      path.endsWith('/start') ? wireCall('ringing', { call_id: '8', rtc_room: 'call-8' }) : here.call,
    );
  vi.spyOn(callQuestions, 'place').mockResolvedValue(true);
  void CallLauncher.confirmAndCall('Mei', 3);
  await here.pass(0);
  expect(here.held()).toEqual(['ringback', 'ringing']);
  dismissPushedPages();
  // Call 8 was given up right after call 7 had ended. Neither may still hold the phone now, or the
  // next ring would find it busy.
  await here.pass(5000);
  expect(here.held()).toEqual(['free']);
});

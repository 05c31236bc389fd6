/*
 * Checks `IncomingCallWatch` from the server's reply through to what a person hears and sees. A
 * test sets `here.call` or replaces `here.api.answer`, starts the watch with `comeUp` or `ring`,
 * and lets time go by with `here.pass`. It then compares `held()` (the sound in use and the state
 * of the call), `told()` (the toasts), the titles in the notification shade and the open pages.
 * Several of these are often compared together, because a ring moves between them and must be
 * neither lost nor shown twice.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { firstFrameOverKeyguardChannel } from '../../host/channels/firstFrameOverKeyguardChannel.ts';
import { LocalNotifications } from '../../host/notifications/LocalNotifications.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { isWriting } from '../../ui/isWriting.ts';
import { dismissPushedPages, openPages, setOpenPages } from '../../ui/pages/openPages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { CallFlow } from '../CallFlow.ts';
import { ChannelInviteNotifications } from '../invites/ChannelInviteNotifications.ts';
import { InvitePress } from '../invites/InvitePress.ts';
import { OneVoicePath } from '../OneVoicePath.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { onTheValleyChannel } from '../onTheValleyChannel.fixture.ts';
import { CallState } from '../records/CallState.ts';
import { callsInTest, groupsCall, wireCall } from '../screen/CallsInTest.fixture.ts';
import { callQuestions } from '../screen/callQuestions.tsx';
import { WhereALaunchLands } from '../WhereALaunchLands.ts';
import { CallNotifications } from './CallNotifications.ts';
import { IncomingCallWatch } from './IncomingCallWatch.ts';
import { pressesTakenUp } from './pressesTakenUp.fixture.ts';
import { noteTheDecline, wasDeclinedHere } from './writtenRing.ts';

/**
 * Set up again before each test. Its `call` is what the server tells of until a test changes it or
 * takes over `api.answer`.
 */
let here: Awaited<ReturnType<typeof callsInTest>>;
beforeEach(async () => {
  here = await callsInTest();
});

const titles = () => [...here.shade.values()].map(({ title }) => title);

/**
 * The lifecycle is set first, so that the watch starts out on screen or away, with no change
 * between the two. `pass(0)` then lets the first reply come in without moving the clock.
 */
async function comeUp(where: 'resumed' | 'hidden'): Promise<void> {
  appLifecycle.next(where);
  IncomingCallWatch.of(here.api.visit).start(here.api.visit);
  await here.pass(0);
}

/**
 * Checks that the ring has begun, so a test that ends in silence can't succeed merely because
 * nothing ever rang.
 */
async function ring(where: 'resumed' | 'hidden'): Promise<void> {
  await comeUp(where);
  expect(here.held()).toEqual(['ringtone', 'ringing']);
}

it('moves a ring from the notification to the page, and brings that back when it was covered or taken away', async () => {
  await ring('hidden');
  expect([titles(), openPages.value]).toEqual([['Mei'], []]);
  appLifecycle.next('resumed');
  await here.pass(0);
  expect([titles(), openPages.value.length]).toEqual([[], 1]);

  // A page over the call's gets the call's page on top of it again within 3 seconds.
  // `dismissPushedPages()` then takes both away, and only the call's comes back, which leaves one.
  void pushPage(() => null, { name: 'notices' });
  await here.pass(3000);
  expect(openPages.value).toMatchObject([{ name: 'notices' }, { name: 'call' }]);
  dismissPushedPages();
  await here.pass(3000);
  expect([here.held(), openPages.value.length]).toEqual([['ringtone', 'ringing'], 1]);
});

it.each(['resumed', 'hidden'] as const)(
  'is silent beside an open microphone, and rings when that has closed (%s)',
  async (where) => {
    const air = OnTheAir.instance;
    // Held before the watch starts, so the ring meets an open microphone from its first moment:
    // the call counts as ringing, but no tone is held.
    air.hold('a', 'microphoneOpen');
    await comeUp(where);
    const isAway = where === 'hidden';
    const card = isAway ? [] : ['Mei is calling'];
    expect([here.held(), here.told(), titles(), openPages.value]).toEqual([
      ['ringing'],
      card,
      isAway ? ['Mei'] : [],
      [],
    ]);
    // No time passes between this and the check. Tone, card and page have to follow the microphone
    // itself and can't wait for the next reply from the server.
    air.hold('a', null);
    expect([here.held(), here.told(), openPages.value.length]).toEqual([
      ['ringtone', 'ringing'],
      [],
      isAway ? 0 : 1,
    ]);
    air.hold('a', 'microphoneOpen');
    expect(here.held()).toEqual(['ringing']);
    air.hold('a', null);
  },
);

it('rings at once for somebody who writes, and takes the keys from them only when they pause', async () => {
  isWriting.next(true);
  await ring('resumed');
  // `ring` has already seen the tone, so writing holds back only the page, and a card stands in
  // for it. Once they pause, the page takes the card's place in the same moment.
  expect([here.told(), openPages.value.length]).toEqual([['Mei is calling'], 0]);
  isWriting.next(false);
  expect([here.held(), here.told(), openPages.value.length]).toEqual([['ringtone', 'ringing'], [], 1]);
});

it('rings beside what they do from the third call on that they turn down, so that nobody keeps them from talking', async () => {
  const open: number[] = [];
  for (const callId of ['call-1', 'call-2', 'call-3']) {
    here.call = wireCall('ringing', { call_id: callId });
    // The watch is started once. The second and third calls have to be found by the running watch,
    // which is given 3 seconds for each.
    if (callId === 'call-1') await comeUp('resumed');
    else await here.pass(3000);
    expect(here.held()).toEqual(['ringtone', 'ringing']);
    open.push(openPages.value.length);
    // The third call is left ringing, since the card that it shows instead of a page is what the
    // rest of the test is about.
    if (callId !== 'call-3') await OngoingCall.instance.flow?.hangUp();
    await here.pass(0);
  }
  // One entry in `open` per call: the first two each opened a page, the third opened none.
  expect([open, here.told()]).toEqual([[1, 1, 0], ['Mei is calling']]);
  const card = AppNotifications.instance.showing.value[0];
  // Putting the card away silences the tone but does not turn the call down: the state stays
  // `ringing`, and no new card comes up in the next 3 seconds.
  AppNotifications.instance.remove(card?.id ?? -1);
  await here.pass(3000);
  expect([here.held(), here.told()]).toEqual([['ringing'], []]);
});

it('still shows who calls beside an open microphone to somebody who was away from the app for a while', async () => {
  const air = OnTheAir.instance;
  air.hold('a', 'microphoneOpen');
  await comeUp('resumed');
  appLifecycle.next('hidden');
  // After 33 seconds the call still rings, so the notification stands alone. On the way back the
  // card has to come a second time for the same call, or nothing on screen would tell who calls.
  await here.pass(33_000);
  expect([here.told(), titles()]).toEqual([[], ['Mei']]);
  appLifecycle.next('resumed');
  await here.pass(0);
  expect([here.told(), titles()]).toEqual([['Mei is calling'], []]);
  air.hold('a', null);
});

it('still shows who calls when the page of their own SOS covers the call that they have opened', async () => {
  const { ownSos } = getIt.get(SocketBloc);
  // Pages and the SOS state are shared, so an SOS left on here would keep the next test's call
  // from opening its page.
  onTestFinished(() => {
    setOpenPages([]);
    ownSos.next({ kind: 'none' });
  });
  const onlyTheCard = [['ringing'], ['Mei is calling']];
  ownSos.next({ kind: 'counting' });
  await comeUp('resumed');
  expect([here.held(), here.told()]).toEqual(onlyTheCard);
  // Presses the button of the first card on show, which is looked up anew at each press because
  // the second card is another one.
  const open = () => AppNotifications.instance.showing.value[0]?.action?.run();
  open();
  await here.pass(3000);
  expect([here.told(), openPages.value]).toMatchObject([[], [{ name: 'call' }]]);

  // The same call, now open, gets covered by the SOS page. The watch must leave that page on top
  // and only put the card back; the call's page comes to the front again when the person asks for
  // it.
  ownSos.next({ kind: 'live' });
  const sosPage = {
    kind: 'addressed',
    path: '/sos_speak',
    key: 'sos',
    slides: true,
    opensByItself: false,
  } as const;
  setOpenPages([...openPages.value, sosPage]);
  await here.pass(0);
  expect([here.held(), here.told(), openPages.value.at(-1)]).toEqual([...onlyTheCard, sosPage]);
  open();
  await here.pass(3000);
  expect([here.told(), openPages.value.at(-1)]).toMatchObject([[], { name: 'call' }]);
});

it('vibrates in a pocket where the ring is switched off, until somebody looks', async () => {
  const { locked } = ThePhoneIsLocked.instance;
  await here.api.store.setBoolValue('sound_incoming_call', false);
  locked.next(true);
  await comeUp('hidden');
  const feels = () => [...here.shade.values()].map(({ channel: { sound, vibration } }) => [sound, vibration]);
  // No sound, and the pattern of `noticeFor` where the ring is felt: a 0 and then 59 entries of
  // 1000 ms, of which one is enough for this match.
  const likeARing = [[null, expect.arrayContaining([1000])]];
  expect(feels()).toEqual(likeARing);
  // Its full screen has brought the app up.
  appLifecycle.next('resumed');
  await here.pass(3000);
  // While the phone is locked, the notification stays beside the open page, because it is what
  // vibrates. Unlocking takes it down and leaves the page.
  expect([feels(), openPages.value.length]).toEqual([likeARing, 1]);
  locked.next(false);
  await here.pass(3000);
  expect([feels(), openPages.value.length]).toEqual([[], 1]);
});

it.each(['resumed', 'hidden'] as const)(
  'sounds by its notification where the browser keeps the page silent, until somebody has touched it (%s)',
  async (where) => {
    // Kept in a variable so that the test can change it later: the stub hands out this same
    // object, and `hasBeenActive` turning true stands for the first touch.
    const userActivation = { hasBeenActive: false };
    vi.stubGlobal('navigator', { userActivation });
    onTestFinished(() => void vi.unstubAllGlobals());
    const sounds = () => [...here.shade.values()].map(({ channel: { sound } }) => sound);
    const isAway = where === 'hidden';
    const air = OnTheAir.instance;
    air.hold('a', 'microphoneOpen');
    await comeUp(where);
    expect(sounds()).toEqual(isAway ? [null] : []);
    air.hold('a', null);
    // With the microphone closed the tone is due, but the page can't play it. So even an app on
    // screen gets a notification, with the phone's `default` sound.
    expect(sounds()).toEqual(['default']);
    userActivation.hasBeenActive = true;
    await here.pass(3000);
    // After the touch the page rings by itself. The notification goes silent where the app is away
    // and disappears where it is on screen.
    expect(sounds()).toEqual(isAway ? [null] : []);
  },
);

// The two delays put the unlocking at different moments after the call has gone. Either way the
// missed call has to end up in the shade, not just vanish with the ring.
it.each([3000, 1500])(
  'says that a call was missed on a locked phone, though somebody looks %i ms later',
  async (later) => {
    await ring('resumed');
    const { locked } = ThePhoneIsLocked.instance;
    locked.next(true);
    here.call = wireCall('missed');
    await here.pass(later);
    locked.next(false);
    await here.pass(3000);
    // Waits, because the notice comes at the end of a chain: the ring is taken down, the call's
    // state is settled, and only then is the missed call said.
    await vi.waitFor(() => expect([here.held(), titles()]).toEqual([['free'], ['Missed call from Mei']]));
  },
);

it('does not ring again by an answer that a newer one has overtaken', async () => {
  await ring('hidden');
  const look = () => IncomingCallWatch.of(here.api.visit).look(here.api.visit);
  const asked = here.api.holdNextAnswer();
  const looking = look();
  // Resolves once the first request is on its way, so the second `look()` is surely the newer one.
  // Its reply, `cancelled`, comes in first, and the held `ringing` after it must change nothing.
  const answerLate = await asked;
  here.call = wireCall('cancelled');
  await look();
  answerLate(answerWith({ call: wireCall('ringing') }));
  await looking;
  expect([here.held(), titles()]).toEqual([['free'], ['Missed call from Mei']]);
});

it('says nothing of a missed call to somebody who has taken it in their pocket', async () => {
  await ring('hidden');
  CallNotifications.instance.pressed.next({ action: 'answer', callId: '7' });
  // The server no longer lists the call as incoming, which alone could look like a missed one. Its
  // own state says `answered`, and the press was made here.
  here.api.answer = (path) => answerWith(path.endsWith('/incoming') ? { call: null } : wireCall('answered'));
  await here.pass(9000);
  expect([here.held(), titles()]).toEqual([['microphone', 'inCall'], []]);
});

it('says nothing of a call that it has heard was taken on the other device, though it can ask no more', async () => {
  await ring('resumed');
  ThePhoneIsLocked.instance.locked.next(true);
  onTestFinished(() => ThePhoneIsLocked.instance.locked.next(false));
  here.call = wireCall('answered');
  await here.pass(700);
  // From here the call's state can't be asked for, and a call of which nothing can be learnt
  // counts as missed. Only the `answered` heard 700 ms into the lock keeps the notice away.
  here.api.answer = (path) => (path.endsWith('/incoming') ? answerWith({ call: null }) : noNetwork);
  await here.pass(9000);
  expect([here.held(), titles()]).toEqual([['free'], []]);
});

it('tells somebody who allows no notifications that a call was missed, once they are back', async () => {
  // `false` stands for a phone that lets no notification through, which sends the news to a toast
  // that waits until the app is on screen.
  vi.spyOn(LocalNotifications, 'show').mockResolvedValue(false);
  await ring('hidden');
  here.call = wireCall('cancelled');
  await here.pass(60_000);
  appLifecycle.next('resumed');
  await vi.waitFor(() => expect(here.told()).toEqual(['Missed call from Mei']));
});

it('says that a call was missed, though the next one rings by then', async () => {
  await ring('hidden');
  const next = wireCall('ringing', { call_id: '8', peer_name: 'Jonas' });
  // Call 8 is what rings now, while any other question, such as the one after call 7, is answered
  // with `cancelled`.
  here.api.answer = (path) => answerWith(path.endsWith('/incoming') ? { call: next } : wireCall('cancelled'));
  await here.pass(3000);
  // Sorted, since the order of the two in the shade does not matter. They must both stand there:
  // the news of Mei may not replace the ring of Jonas.
  await vi.waitFor(() => expect(titles().toSorted()).toEqual(['Jonas', 'Missed call from Mei']));
  expect(here.held()).toEqual(['ringtone', 'ringing']);
});

it.each(['resumed', 'hidden'] as const)(
  'does not ring again for a decline that the server missed (%s)',
  async (where) => {
    await ring(where);
    // Only the press changes here. The server goes on saying `ringing` for the whole 10 seconds,
    // and still the ring stays down and `reject` is sent just once.
    CallNotifications.takeResponse({ actionId: 'decline', payload: '7' });
    await here.pass(10_000);
    expect([here.held(), titles(), openPages.value, here.asked('reject')]).toEqual([['free'], [], [], 1]);
    // Neither does the phone's unseen page.
    expect(wasDeclinedHere(prefs(), '7')).toBe(true);
  },
);

it('tells a decline again that was lost with the page, and does not ring for it', async () => {
  // Written before the watch starts, as by a page that went before its request arrived. The watch
  // has to send the `reject` itself and hold no ring for the call.
  await noteTheDecline(prefs(), '7');
  await comeUp('resumed');
  await here.pass(0);
  expect([here.held(), openPages.value, here.asked('reject')]).toEqual([['free'], [], 1]);
});

// Of these three, only `cancelled` is worth a notice. The other two mean that somebody dealt with
// the call, so the ring goes without a word.
it.each([
  ['cancelled', ['Missed call from Mei']],
  ['answered', []],
  ['rejected', []],
])('takes down the ring of a call that is %s', async (status, left) => {
  await ring('hidden');
  here.call = wireCall(status);
  await here.pass(3000);
  await vi.waitFor(() => expect([here.held(), titles()]).toEqual([['free'], left]));
});

it('rings on while the server is out of reach, but no longer than a call can', async () => {
  await ring('hidden');
  here.api.answer = () => noNetwork;
  // 57 seconds without a reply are still within a ring's time, 66 are not. As the state can't be
  // learnt then either, the call is said to be missed.
  await here.pass(57_000);
  expect(titles()).toEqual(['Mei']);
  await here.pass(9000);
  await vi.waitFor(() => expect([here.held(), titles()]).toEqual([['free'], ['Missed call from Mei']]));
});

it('tells an answer again once the line is back, and rings no more meanwhile', async () => {
  await ring('resumed');
  // Keeps the usual replies, so that later only `/answer` succeeds and the rest still tells of a
  // ringing call.
  const { answer } = here.api;
  here.api.answer = () => noNetwork;
  CallNotifications.instance.pressed.next({ action: 'answer', callId: '7' });
  await here.pass(9000);
  // The call stays in `ringing` with its page open, but without a tone: the person has answered,
  // and only the server doesn't know yet.
  const isConnecting = [['ringing'], 1];
  expect([here.held(), openPages.value.length]).toEqual(isConnecting);

  here.api.answer = (path) => (path.endsWith('/answer') ? answerWith(wireCall('answered')) : answer(path));
  await here.pass(5000);
  expect([here.held(), openPages.value.length]).toEqual([['microphone', 'inCall'], 1]);
});

it('rings for the next call where the server keeps no word of the one before', async () => {
  await ring('resumed');
  // The first call is gone from `/incoming`, and asking for it by its id gives a 404. The watch
  // must let go of it all the same, or it would have no room for call 8.
  const unknown = { status: 404, data: { ok: false, error: { code: 'customer_call_not_found' } } };
  here.api.answer = (path) => (path.endsWith('/incoming') ? answerWith({ call: null }) : unknown);
  await here.pass(5000);
  expect([here.held(), openPages.value]).toEqual([['free'], []]);

  const next = wireCall('ringing', { call_id: '8', peer_name: 'Jonas' });
  here.api.answer = (path) => answerWith(path.endsWith('/incoming') ? { call: next } : next);
  await here.pass(3000);
  expect([here.held(), openPages.value.length]).toEqual([['ringtone', 'ringing'], 1]);
});

it('rings after an own call that was placed in the same moment', async () => {
  await ring('resumed');
  const own = CallState.fromJson(wireCall('answered', { call_id: '9' })) ?? expect.unreachable();
  // Begun and hung up without time passing in between. Call 7 still rings at the server, so within
  // 3 seconds it has to be back with tone and page.
  void CallFlow.begin(own, { incoming: false }).hangUp();
  await here.pass(3000);
  expect([here.held(), openPages.value.length]).toEqual([['ringtone', 'ringing'], 1]);
});

it('takes a call though its page went before the answer was on its way', async () => {
  let leave = () => {};
  // Leaving the channel stays pending until the test calls `leave`, which gives it time to take
  // the page away in the middle of answering.
  const leaveTheChannel = () => new Promise<void>((resolve) => (leave = resolve));
  const isOnAChannel = vi.fn(() => true);
  OneVoicePath.instance.hooks = { ...onTheValleyChannel, isOnAChannel, leaveTheChannel };
  vi.spyOn(callQuestions, 'leaveToAnswer').mockResolvedValue(true);
  await ring('resumed');
  CallNotifications.instance.pressed.next({ action: 'answer', callId: '7' });
  await here.pass(0);
  dismissPushedPages();
  here.call = wireCall('answered');
  // Set before `leave()`, so that whatever goes on after the leaving finds the person off the
  // channel.
  isOnAChannel.mockReturnValue(false);
  leave();
  await here.pass(3000);
  // One `answer` and no `end`: the lost page must neither drop the answer nor hang up the call
  // that follows from it.
  expect([here.held(), here.asked('answer'), here.asked('end')]).toEqual([['microphone', 'inCall'], 1, 0]);
});

it('is silent while somebody who has pressed "Answer" hears what that ends, and rings on if they stay', async () => {
  OneVoicePath.instance.hooks = { ...onTheValleyChannel, isOnAChannel: () => true };
  let stay = () => {};
  vi.spyOn(callQuestions, 'leaveToAnswer').mockReturnValue(
    new Promise((answer) => (stay = () => answer(false))),
  );
  await ring('hidden');
  CallNotifications.instance.pressed.next({ action: 'answer', callId: '7' });
  await here.pass(7000);
  // The question has been open for 7 seconds without a tone, yet the call is still held as
  // ringing, so that it can ring on after a no.
  expect(here.held()).toEqual(['ringing']);
  stay();
  await here.pass(0);
  expect(here.held()).toEqual(['ringtone', 'ringing']);
});

it.each([{ is_self: true }, {}])(
  "rings for a group's call that others have answered, for a minute at most (%j)",
  async (who) => {
    await here.api.store.setIntValue('my_user_id', 1);
    const call = groupsCall({ ...who, state: 'ringing' });
    // The first reply has one person on the call and the status `ringing`. The later one, from
    // `groupsCall`, has two, and the ring must outlast that change.
    here.call = wireCall('ringing', { ...call, status: 'ringing', on_call_count: 1 });
    await ring('resumed');
    here.call = call;
    await here.pass(57_000);
    expect([here.held(), openPages.value.length]).toEqual([['ringtone', 'ringing'], 1]);
    expect(OngoingCall.instance.flow?.call.onCallCount).toBe(2);
    await here.pass(7_000);
    expect([here.held(), openPages.value]).toEqual([['free'], []]);
    // The server's reply stays as it was for another minute. A ring that has run out must not
    // begin again for the same call.
    await here.pass(60_000);
    expect([here.held(), openPages.value]).toEqual([['free'], []]);
  },
);

it("answers a group's call, though the server is late to say that they are on it", async () => {
  // This reply is not changed after the answer, so for 9 seconds the server still has this person
  // as ringing. That must not be read as having left the call, which would send an `end`.
  here.call = groupsCall({ is_self: true, state: 'ringing' });
  await ring('resumed');
  await OngoingCall.instance.flow?.answer();
  await here.pass(9_000);
  expect([here.held(), here.asked('end')]).toEqual([['microphone', 'inCall'], 0]);
});

// Both replies are of a call under way at the server. What keeps the ring away is the person's own
// part in it: declined in the first, the caller in the second.
it.each([
  ["a group's call that they have declined", () => groupsCall({ is_self: true, state: 'declined' })],
  ['what they call themselves with their other device', () => wireCall('ringing', { outgoing: true })],
])('does not ring for %s', async (_what, call) => {
  here.call = call();
  await comeUp('resumed');
  await here.pass(3000);
  expect([here.held(), openPages.value]).toEqual([['free'], []]);
});

it('falls silent when the account goes', async () => {
  await ring('hidden');
  // Nothing is said of a missed call here, although the ring ends without an answer: the shade has
  // to be empty for whoever signs in next.
  here.api.visit.end();
  await here.pass(0);
  expect([here.held(), titles()]).toEqual([['free'], []]);
});

it('opens the app on a ring for a minute, and takes a written press up once', async () => {
  const { store } = here.api;
  const notices = CallNotifications.instance;
  await notices.showIncoming(CallState.fromJson(here.call) ?? expect.unreachable());
  await here.pass(60_000);
  // The minute includes its last millisecond: at 60,000 ms the launch still lands on the call, at
  // 60,001 it does not.
  expect(await WhereALaunchLands.onTheCall(store)).toBe(true);
  await here.pass(1);
  expect(await WhereALaunchLands.onTheCall(store)).toBe(false);

  // Only an action and one id make a press. `answer| ` has a blank id and `answer|7|8` a part too
  // many, so both come to nothing. The key is removed before the text is read, so the second take
  // is empty in each case.
  const presses = { 'decline|7': [{ action: 'decline', callId: '7' }], 'answer| ': [], 'answer|7|8': [] };
  for (const [text, taken] of Object.entries(presses)) {
    await store.setStringValue('call_notice_pending_action', text);
    expect([await pressesTakenUp(), await pressesTakenUp()]).toEqual([taken, []]);
  }
});

it.each<[string, string | null, string, string[]]>([
  ['7', null, 'answered', ['microphone', 'inCall']],
  ['7', 'decline', 'ringing', ['free']],
  // Somebody else called meanwhile.
  ['8', null, 'answered', ['microphone', 'inCall']],
])(
  'goes by the first reply, not by a press that only opened the app: call %s, %s',
  async (payload, actionId, status, held) => {
    here.call = wireCall(status);
    await CallNotifications.instance.showIncoming(
      CallState.fromJson(wireCall('ringing')) ?? expect.unreachable(),
    );
    // Given before the watch starts, so this press is the first. A null action becomes `open`,
    // which leaves the choice to the `answer` from the panel. A `decline` is a reply already, and
    // the panel's `answer` comes too late.
    CallNotifications.takeResponse({ payload, actionId });
    const onThePanel = vi.spyOn(firstFrameOverKeyguardChannel, 'takePressed');
    // Given out once, as the host does with a press that it kept. It is for call 7 in each run,
    // also where the notification was pressed for call 8.
    onThePanel.mockResolvedValueOnce({ kind: 'call', id: '7', action: 'answer' });
    await comeUp('resumed');
    await here.pass(700);
    expect(here.held()).toEqual(held);
  },
);

it('answers at once, though the phone takes long to say that nothing else was pressed', async () => {
  await CallNotifications.instance.showIncoming(CallState.fromJson(here.call) ?? expect.unreachable());
  here.call = wireCall('answered');
  await here.api.store.setStringValue('call_notice_pending_action', 'answer|7');
  // A promise that never resolves. Were the panel asked first and the written press only
  // afterwards, the answer in the store would wait for ever.
  vi.spyOn(firstFrameOverKeyguardChannel, 'takePressed').mockReturnValueOnce(new Promise(() => {}));
  await comeUp('resumed');
  await here.pass(0);
  expect(here.held()).toEqual(['microphone', 'inCall']);
});

it('keeps an answer to an invitation that was given on the lock screen while the app was opening', async () => {
  const press = { kind: 'invite', id: 'invite|31|12', action: 'invite-join' };
  vi.spyOn(firstFrameOverKeyguardChannel, 'takePressed').mockResolvedValueOnce(press);
  // Empty, because a press on an invitation is handed to `ChannelInviteNotifications` and does not
  // go through `pressed`. It is found in the store instead, with `invite|31|12` split into
  // invitation 31 and channel 12.
  expect(await pressesTakenUp()).toEqual([]);
  expect(InvitePress.waiting(here.api.store)).toEqual({
    action: 'invite-join',
    invitationId: 31,
    channelId: '12',
  });
  // Only opening the same invitation must not wipe out the "Join" that waits. Another invitation,
  // 32, does take its place.
  await ChannelInviteNotifications.instance.takePress('invite|31|12', null);
  expect(InvitePress.waiting(here.api.store)?.action).toBe('invite-join');
  await ChannelInviteNotifications.instance.takePress('invite|32|12', null);
  expect(InvitePress.waiting(here.api.store)).toMatchObject({ action: 'invite-open', invitationId: 32 });
});

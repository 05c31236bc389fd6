/*
 * Drives CallWatch one pass at a time against a call server in the test, and checks what ends up
 * in the notification shade, what was asked and which errands ran. The clock is moved by hand, so
 * limits such as 20 seconds, one minute and five minutes are hit to the millisecond. The later
 * tests call callNoticePressedInBackground instead, which meets the watch only in the store, where
 * a press or a declined call is written down.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { CallWatchService } from '../../calls/CallWatchService.ts';
import { InvitePress } from '../../calls/invites/InvitePress.ts';
import { pressesTakenUp } from '../../calls/notices/pressesTakenUp.fixture.ts';
import { callsInTest, groupsCall, wireCall } from '../../calls/screen/CallsInTest.fixture.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { CallWatch } from './CallWatch.ts';
import { callNoticePressedInBackground } from './callNoticePressedInBackground.ts';

/**
 * Most of these promises never settle, so a pass that awaited one of them would hang its test. The
 * order of the keys matters: the signed-out test compares call counts by position.
 */
const newErrands = () => ({
  renewTrust: vi.fn(() => new Promise(() => {})),
  sayWhatWasLeftBehind: vi.fn(async () => {}),
  // As with a slow server, and while a long message is read aloud.
  sendComingAndGoing: vi.fn(() => new Promise(() => {})),
  sayAway: vi.fn(() => new Promise(() => {})),
  hearWhatTheyMay: vi.fn(() => new Promise(() => {})),
  announceWhatWasMissed: vi.fn(() => new Promise(() => {})),
  withdrawAnSosThatIsOver: vi.fn(() => new Promise(() => {})),
});

let here: Awaited<ReturnType<typeof callsInTest>>;
let errands: ReturnType<typeof newErrands>;
let watch: CallWatch;
beforeEach(async () => {
  here = await callsInTest();
  errands = newErrands();
  watch = new CallWatch(prefs(), errands);
});

const titles = () => [...here.shade.values()].map(({ title }) => title);

/**
 * Moves the clock and then makes a single pass. Setting the system time fires no timers that are
 * due in between.
 */
async function passAfter(milliseconds: number): Promise<void> {
  vi.setSystemTime(Date.now() + milliseconds);
  await watch.pass();
}

// The age counts in both directions, so a clock that was set back cannot keep the watch silent for
// long: 19.9 seconds either way still means on screen, while 20 seconds exactly no longer does.
it.each([
  [19_900, 0],
  [-19_900, 0],
  [20_000, 1],
  [-20_001, 1],
])('%i ms after the app said that it is on screen, asks %i times', async (age, questions) => {
  await CallWatchService.setForeground(true);
  await passAfter(age);
  expect(here.asked('incoming')).toBe(questions);
});

it('says "away" every five minutes, and at once when the app has left again', async () => {
  // The second pass comes exactly 300,000 ms after the first, and the limit has to be exceeded, so
  // only the first one speaks. One millisecond more brings the second "away".
  for (const wait of [0, 300_000]) await passAfter(wait);
  expect(errands.sayAway).toHaveBeenCalledTimes(1);
  await passAfter(1);
  // The pass on screen resets lastAway, which is why the next one speaks without waiting five
  // minutes.
  for (const onScreen of [true, false]) {
    await CallWatchService.setForeground(onScreen);
    await watch.pass();
  }
  expect(errands.sayAway).toHaveBeenCalledTimes(3);
  // The device's clock was far ahead.
  await passAfter(-40 * 86_400_000);
  expect(errands.sayAway).toHaveBeenCalledTimes(4);
});

it('only picks up speech while nobody is signed in', async () => {
  await prefs().removeSecureKey('api_token');
  await watch.pass();
  // The 1 is sayWhatWasLeftBehind, which runs before the check for a session; the pass returns
  // ahead of the others.
  expect(Object.values(errands).map(({ mock }) => mock.calls.length)).toEqual([0, 1, 0, 0, 0, 0, 0]);
});

it('neither rings nor speaks for whoever was signing out when the app was killed', async () => {
  BootstrapRouteGuard.signOutWasChosen(prefs());
  await watch.pass();
  // A call without arguments would still leave an empty array in this list, so an empty list means
  // that no errand ran.
  expect([Object.values(errands).flatMap(({ mock }) => mock.calls), titles()]).toEqual([[], []]);
});

it.each([
  ['cancelled', ['Missed call from Mei']],
  ['answered', []],
])('rings once, and takes the ring down when the call is %s', async (status, left) => {
  await watch.pass();
  await watch.pass();
  expect(titles()).toEqual(['Mei']);
  expect(AudioPlayerHelper.playCallRingtone).toHaveBeenCalledOnce();
  // The first catch-up never settles, so the second call proves that a pass does not wait for an
  // earlier one.
  expect(errands.announceWhatWasMissed).toHaveBeenCalledTimes(2);
  here.call = wireCall(status);
  await watch.pass();
  expect([titles(), here.held()]).toEqual([left, ['free']]);
});

it("rings for a group's call that others have answered, once and for a minute at most, and is then missed", async () => {
  here.call = groupsCall({ is_self: true, state: 'ringing' });
  // These passes fall at 0, 30 and 59 seconds, the next two at 64 and 69. The server's answer
  // stays the same throughout, so the minute is measured on the device, and the last pass must not
  // ring anew.
  for (const wait of [0, 30_000, 29_000]) {
    await passAfter(wait);
    expect(titles()).toEqual(['Mei']);
  }
  for (const wait of [5_000, 5_000]) {
    await passAfter(wait);
    expect([titles(), here.held()]).toEqual([['Missed call from Mei'], ['free']]);
  }
  expect(AudioPlayerHelper.playCallRingtone).toHaveBeenCalledOnce();
});

it('does not ring for what they call themselves with their other device', async () => {
  here.call = wireCall('ringing', { outgoing: true });
  await watch.pass();
  expect([titles(), here.held()]).toEqual([[], ['free']]);
});

it('tells of a call that nobody got to, also when the next one rings before the watch has looked again', async () => {
  await watch.pass();
  // The next call comes from the incoming path; whatever else is asked gets the first call,
  // cancelled.
  here.api.answer = (path) =>
    answerWith(
      path.endsWith('/incoming')
        ? { call: wireCall('ringing', { call_id: '8', peer_name: 'Jonas' }) }
        : wireCall('cancelled'),
    );
  await watch.pass();
  expect(titles().sort()).toEqual(['Jonas', 'Missed call from Mei']);
  expect(here.held()).toEqual(['ringtone', 'free']);
});

it('asks less often without a network, and leaves a ring alone until it has outlived its call', async () => {
  await watch.pass();
  const { answer } = here.api;
  here.api.answer = () => noNetwork;
  const waits = [];
  // The clock stands still here, so the ring stays within its minute. The wait doubles from 5
  // seconds to 10, 20 and 40, then stops at 60 instead of 80.
  for (let pass = 0; pass < 5; pass++) {
    await watch.pass();
    waits.push(watch.wait / 1000);
  }
  expect([waits, titles()]).toEqual([[10, 20, 40, 60, 60], ['Mei']]);
  await passAfter(60_001);
  expect(titles()).toEqual(['Missed call']);
  here.api.answer = answer;
  await watch.pass();
  // One answer from the server is enough to undo all the doubling.
  expect(watch.wait).toBe(5_000);
});

it('keeps a decline that the server missed for the app, and does not ring for that call again', async () => {
  await watch.pass();
  const { answer } = here.api;
  here.api.answer = () => noNetwork;
  const pressed = callNoticePressedInBackground({ payload: '7', actionId: 'decline' }, prefs());
  // The ring has to be down already while the server is still out of reach.
  await here.pass(0);
  expect(here.held()).toEqual(['free']);
  await here.pass(66_000);
  await pressed;
  here.api.answer = answer;
  // The server still reports call 7 as ringing; the decline noted on the device keeps it quiet.
  await watch.pass();
  expect([titles(), here.held()]).toEqual([[], ['free']]);
  expect(await pressesTakenUp()).toEqual([{ action: 'decline', callId: '7' }]);
});

it('tells a slow server of a decline before it ends, since the phone then closes the page', async () => {
  const answer = answerWith(wireCall('rejected'));
  here.api.answer = () => new Promise((resolve) => setTimeout(resolve, 8_000, answer));
  const pressed = callNoticePressedInBackground({ payload: '7', actionId: 'decline' }, prefs());
  await here.pass(8_000);
  await pressed;
  // The stored press is removed only after the server has answered.
  expect(await pressesTakenUp()).toEqual([]);
});

it('leaves a press that came while the server was told of a decline', async () => {
  const answer = answerWith(wireCall('rejected'));
  here.api.answer = () => new Promise((resolve) => setTimeout(resolve, 8_000, answer));
  const pressed = callNoticePressedInBackground({ payload: '7', actionId: 'decline' }, prefs());
  await here.pass(2_000);
  // This overwrites the stored decline of call 7 after 2 seconds. When the server answers at 8
  // seconds, the stored press no longer matches that decline and is left in place.
  await callNoticePressedInBackground({ payload: '8', actionId: 'answer' }, prefs());
  await here.pass(6_000);
  await pressed;
  expect(await pressesTakenUp()).toEqual([{ action: 'answer', callId: '8' }]);
});

it('tells an invitation\'s "No thanks" until the server hears it: the colleague waits', async () => {
  const no = { invitation_id: 5, channel_id: 12, status: 'declined' };
  // The count includes the request being answered, so two attempts fail and the third gets
  // through.
  here.api.answer = () => (here.asked('decline') < 3 ? noNetwork : answerWith(no));
  const pressed = callNoticePressedInBackground(
    { payload: 'invite|5|12', actionId: 'invite-decline' },
    prefs(),
  );
  await here.pass(10_000);
  await pressed;
  expect([here.asked('decline'), InvitePress.waiting(prefs())]).toEqual([3, null]);
});

it('leaves a "Join" to the app, which may have something to ask or to say first', async () => {
  await callNoticePressedInBackground({ payload: 'invite|5|12', actionId: 'invite-join' }, prefs());
  // The press is stored, but no acceptance is sent.
  expect([here.asked('accept'), InvitePress.waiting(prefs())?.action]).toEqual([0, 'invite-join']);
});

/*
 * Checks how the settings for whispers, calls and sounds behave while the server answers, refuses,
 * fails or stays silent. Before a test, `beforeEach` empties the `answers` queue, puts an adapter
 * reading it into axios, and lets 'jonas' visit on a new store. A request that finds the queue
 * empty fails with ERR_NETWORK, so a test queues answers for the requests that should succeed.
 * Tests that look into requests or hold back an answer put in their own adapter. The adapter and
 * the current visit are shared by the whole module, so `afterEach` resets both.
 */
import axios from 'axios';
import { skip } from 'rxjs';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { AccountChoices } from '../account/profile/AccountChoices.ts';
import { refusal } from '../account/session/FakeCustomerServer.fixture.ts';
import { signedInPrefs } from '../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { RingtoneController } from '../calls/notices/RingtoneController.ts';
import { answering, type FakeAnswer } from '../network/answering.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { SettingsController } from './SettingsController.ts';

/**
 * Read while the module loads, before a test has replaced the adapter, so that `afterEach` has the
 * real one to put back.
 */
const usual = axios.defaults.adapter;
let answers: FakeAnswer[];
let settings: SettingsController;

/**
 * Switches accounts in a fixed order: the old visit ends, the store is told of the new account,
 * and then the new visit is published. Published earlier, it would meet a store that still points
 * to the account before.
 */
async function come(store: SharedPrefsStorageService, id: string) {
  AccountVisit.current.value?.end();
  await CustomerAccountScope.setActiveAccountForServer(store, id, 'harbour');
  AccountVisit.current.next(new AccountVisit(CustomerAccountScope.whichAccount(id, 'harbour')));
}

/**
 * This 403 gives a reason and settles the choice. A bare 403, as in the test of a server that lets
 * nothing through, leaves the choice waiting.
 */
const refused = refusal(403, 'not_allowed');

beforeEach(async () => {
  answers = [];
  // The queue is looked up anew at each request, so a test may assign a whole new array to
  // `answers` later on.
  axios.defaults.adapter = answering(() => answers.shift() ?? { fails: 'ERR_NETWORK' });
  const store = await signedInPrefs();
  await come(store, 'jonas');
  settings = new SettingsController(store);
});
afterEach(() => {
  AccountVisit.current.value?.end();
  AccountVisit.current.next(null);
  if (usual) axios.defaults.adapter = usual;
  vi.restoreAllMocks();
});

// In the third row a single 200 serves two choices; a second request would fail on the empty
// queue. In the fourth the 500 neither warns nor undoes the choice, and the 200 is there for the
// next attempt.
it.each([
  { choices: [false], statuses: [200], ends: false, warnings: 0 },
  { choices: [false], statuses: [403], ends: true, warnings: 1 },
  { choices: [false, true], statuses: [200], ends: true, warnings: 0 },
  { choices: [false, true, false], statuses: [500, 200], ends: false, warnings: 0 },
])('shows of calls on a channel what the server holds: $choices answered with $statuses', async (story) => {
  // With just `setTimeout` faked, the pauses between attempts pass at once, while promises and
  // `performance.now()` go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockImplementation(() => {});
  answers = story.statuses.map((status) => (status === 403 ? refused : { status }));
  const asking = story.choices.map((isOn) => settings.toggleCallsWhileOnAChannel(isOn));
  // Checked before an answer can have arrived: the last choice shows at once.
  expect(settings.callsWhileOnAChannel).toBe(story.choices.at(-1));
  await vi.advanceTimersByTimeAsync(10_000);
  await Promise.all(asking);
  expect(settings.callsWhileOnAChannel).toBe(story.ends);
  // A second controller on the same store has to agree, so the result can't rest on the controller
  // object.
  expect(new SettingsController(settings.store).callsWhileOnAChannel).toBe(story.ends);
  expect(warning).toHaveBeenCalledTimes(story.warnings);
});

it('keeps a choice about calls whose answer is lost, and tells the server until it has taken it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockImplementation(() => {});
  let takesCalls = true;
  let isLost = true;
  // The body is noted before the failure is returned: the server has taken the choice, though the
  // app hears nothing of it.
  axios.defaults.adapter = answering(({ data }) => {
    takesCalls = JSON.parse(String(data)).accepts_calls_on_channel;
    return isLost ? { fails: 'ERR_NETWORK' } : { status: 200 };
  });
  const asking = settings.toggleCallsWhileOnAChannel(false);
  await vi.advanceTimersByTimeAsync(20_000);
  // Somebody's other device has turned them on again since, but this choice has yet to be taken.
  takesCalls = true;
  AccountChoices.heard(settings.store, { whisper: null, calls_on_channel: true }, performance.now());
  expect(settings.callsWhileOnAChannel).toBe(false);
  isLost = false;
  await vi.advanceTimersByTimeAsync(10_000);
  await asking;
  // `takesCalls` was set back to true above, so false here proves that the choice was sent again
  // after the first attempts.
  expect([takesCalls, settings.callsWhileOnAChannel, warning.mock.calls]).toEqual([false, false, []]);
});

it('says that a choice about calls waits for a server that lets nothing through, and asks it ever more rarely', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  let asked = 0;
  let isThrough = false;
  axios.defaults.adapter = answering(() => {
    asked += 1;
    return { status: isThrough ? 200 : 403 };
  });
  const asking = settings.toggleCallsWhileOnAChannel(false);
  expect(settings.callsWaitForTheServer).toBe(false);
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(settings.callsWaitForTheServer).toBe(true);
  // Fewer than 80 requests in 3,600 seconds are more than 45 seconds apart on average; a short
  // fixed pause would exceed that.
  expect(asked).toBeLessThan(80);
  isThrough = true;
  // Whoever chooses anew doesn't wait for that.
  void settings.toggleCallsWhileOnAChannel(true);
  void settings.toggleCallsWhileOnAChannel(false);
  // A mere 100 ms pass, so the new choice has to go out at once. The first promise, still open
  // after an hour, must settle with it.
  await vi.advanceTimersByTimeAsync(100);
  await asking;
  expect([settings.callsWaitForTheServer, settings.callsWhileOnAChannel]).toEqual([false, false]);
});

it('goes back to what the server holds where that says no, and leaves whispers closed on this device', async () => {
  vi.spyOn(AppNotifications.instance, 'warning').mockImplementation(() => {});
  const told = { whisper: true, calls_on_channel: true };
  AccountChoices.heard(settings.store, told, performance.now());
  // One refusal is for the choice about calls, the other for the one about whispers.
  answers = [refused, refused];
  // "Restore defaults" asks for what is there already.
  await settings.toggleCallsWhileOnAChannel(true);
  expect(settings.callsWhileOnAChannel).toBe(true);

  settings.toggleReceiveWhisper(false);
  // `toggleReceiveWhisper` returns nothing to wait for, so the test watches the store until the
  // note of the untold choice is gone.
  await vi.waitFor(() => expect(settings.store.keys().join()).not.toContain('whisper_to_tell'));
  AccountChoices.heard(settings.store, told, performance.now());
  expect(settings.receiveWhisper).toBe(false);
});

it("does not show one account's choice about calls to the next", async () => {
  const { store } = settings;
  await come(store, 'amara');
  answers = [{ status: 200 }];
  await settings.toggleCallsWhileOnAChannel(false);
  await come(store, 'mei');
  expect(settings.callsWhileOnAChannel).toBe(true);
  await come(store, 'amara');
  expect(settings.callsWhileOnAChannel).toBe(false);
});

it("neither sends nor explains one account's choices about calls in the time of the next", async () => {
  const { store } = settings;
  const warning = vi.spyOn(AppNotifications.instance, 'warning').mockImplementation(() => {});
  const asked: string[] = [];
  // Takes the resolver of `slow`, so that the test can release the answer after the account has
  // changed.
  let answer = (_answer: FakeAnswer) => {};
  const slow = new Promise<FakeAnswer>((resolve) => {
    answer = resolve;
  });
  axios.defaults.adapter = answering(({ url = '' }) => {
    asked.push(url);
    return slow;
  });
  await come(store, 'amara');
  const choices = [false, true, false].map((isOn) => settings.toggleCallsWhileOnAChannel(isOn));
  // The first choice is on its way now and the other two wait behind it. They must not be sent
  // once 'mei' has come.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  await come(store, 'mei');
  expect(settings.callsWhileOnAChannel).toBe(true);
  answer({});
  await Promise.all(choices);
  // The toggle warns when a choice comes back as not taken, so choices dropped with their account
  // must not come back that way.
  expect([asked.length, warning.mock.calls, settings.callsWhileOnAChannel]).toEqual([1, [], true]);
});

it('closes whispers on the channel also when the server is out of reach', () => {
  const toldTheChannel: boolean[] = [];
  // Unsubscribing follows without an await, so `changes` has to emit during the toggle itself,
  // with the new value already readable.
  const telling = AccountChoices.changes
    .pipe(skip(1))
    .subscribe(() => toldTheChannel.push(settings.receiveWhisper));
  settings.toggleReceiveWhisper(false);
  telling.unsubscribe();
  expect(toldTheChannel).toEqual([false]);
});

it('leaves the server with the last choice about whispers, however long the one before takes', async () => {
  const held: boolean[] = [];
  const answered: (() => void)[] = [];
  axios.defaults.adapter = answering(async ({ data }) => {
    await new Promise<void>((resolve) => answered.push(resolve));
    held.push(JSON.parse(data).accepts_whisper);
    return {};
  });
  for (const isOn of [false, true]) settings.toggleReceiveWhisper(isOn);
  // `pop` answers the newest waiting request first. Were both sent together, true would be held
  // first and false last, and the final check would fail.
  await vi.waitFor(() => {
    answered.pop()?.();
    expect(settings.store.keys().join()).not.toContain('whisper_to_tell');
  });
  while (answered.length > 0) answered.pop()?.();
  // A released request writes to `held` a moment later, so stragglers get 20 ms to do so.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(held.at(-1)).toBe(true);
});

it('shows what another device has chosen, but for a choice that the server has yet to take', async () => {
  const { store } = settings;
  const shown = () => [settings.receiveWhisper, settings.callsWhileOnAChannel];
  // `askedAt` is when the profile was asked for, not when it arrived. A null says nothing about a
  // setting and leaves the earlier value.
  const told = (whisper: boolean | null, calls: boolean | null, askedAt = performance.now()) =>
    AccountChoices.heard(store, { whisper, calls_on_channel: calls }, askedAt);
  told(false, false);
  expect(shown()).toEqual([false, false]);
  told(null, null);
  expect(shown()).toEqual([false, false]);

  // Taken before the choice, so the profile passed with it is older than the choice: whispers stay
  // on despite its false, while calls follow its true.
  const before = performance.now();
  settings.toggleReceiveWhisper(true);
  told(false, true, before);
  expect(shown()).toEqual([true, false]);
  // Nothing has reached the server so far: now it is told again.
  answers = [{ status: 200 }];
  told(false, true);
  expect(shown()).toEqual([true, true]);
  await vi.waitFor(() => expect(store.keys().join()).not.toContain('whisper_to_tell'));
  // The choice has been taken by now, so the same news counts and whispers go off.
  told(false, true);
  expect(shown()).toEqual([false, true]);
});

it('shows a switch that was never moved as the one that it follows', async () => {
  await settings.store.setBoolValue('sound_message', false);
  await settings.toggleSound('sound_channel_change', false);
  await settings.toggleSound('sound_message_team', true);
  // The first and last of these were never written and show the false of the switch they follow;
  // the middle one has its own true.
  const keys = ['sound_message_private', 'sound_message_team', 'sound_dial_tick'] as const;
  expect(keys.map((key) => settings.isSoundOn(key))).toEqual([false, true, false]);
});

it.each(['sounds', 'sound_incoming_call'] as const)(
  'with %s off, a ring ends and no tone is tried',
  async (key) => {
    const preview = vi.spyOn(AudioPlayerHelper, 'previewCallRingtone').mockImplementation(() => {});
    // 'bell' is previewed as 'two_note', the id that `normalizedCallRingtone` makes of it. Later
    // 'marimba' is stored without a preview, so one call remains.
    await settings.setCallRingtone('bell');
    RingtoneController.instance.ringFor('call-1');
    await settings.toggleSound(key, false);
    expect(RingtoneController.instance.ringingFor).toBeNull();
    await settings.setCallRingtone('marimba');
    expect([settings.callRingtone, preview.mock.calls]).toEqual(['marimba', [['two_note']]]);
  },
);

/*
 * Runs the permissions controller on a fake clock, with the real permission store beneath it and
 * the real notifications above it. A test changes `granted` and lets the poll or a live event
 * fetch it, or writes to the store directly; either way the store's change counter makes the
 * controller compare rights. The outcome is read from the cards that are showing, the stop
 * callbacks and the controller's two counters.
 */
import { Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import '../../ui/texts/homeTexts.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { LiveStateAction, LiveStateChange } from '../LiveStateChange.ts';
import { AccountLocalDataSource } from '../saved/AccountLocalDataSource.ts';
import { AccountProfileModel } from '../saved/AccountProfileModel.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { AppPermissions, capabilities } from './AppPermissions.ts';
import { AppPermissionsController } from './AppPermissionsController.ts';

let store: SharedPrefsStorageService;
let controller: AppPermissionsController;
let live: Subject<LiveStateChange>;
/** What the server says at the next question. */
let granted: Record<string, boolean>;
let asked: number;
let leaveToasts: () => void;

/**
 * Stores on the way, as the real question may. The controller therefore hears of a change from the
 * store's counter first, and finds no further difference when the answer itself arrives.
 */
async function fetch() {
  asked++;
  await AppPermissions.store(store, granted);
  return AppPermissions.of(store).snapshot();
}

beforeEach(async () => {
  vi.useFakeTimers();
  store = await signedInPrefs();
  live = new Subject();
  granted = Object.fromEntries(capabilities.map((key) => [key, true]));
  // Stored before `start`, which takes what it finds as the baseline. The other way round, this
  // write could count as a change and show a card.
  await AppPermissions.store(store, granted);
  asked = 0;
  leaveToasts = AppNotifications.instance.hostIsPresent();
  AppNotifications.instance.clear();
  controller = new AppPermissionsController();
  controller.start(fetch, store, live);
});
afterEach(() => {
  controller.stop();
  leaveToasts();
  vi.useRealTimers();
});

const said = () => AppNotifications.instance.showing.value.map(({ type, message }) => `${type}: ${message}`);

it('tells of a right that was withdrawn within its poll, and stops what it was needed for', async () => {
  const stopped: string[] = [];
  controller.stopWhenLost('whisper', () => stopped.push('replaced'));
  // A second callback for the same right takes the place of the first, so 'replaced' must not turn
  // up below. Those for different rights run in the order in which they were registered.
  controller.stopWhenLost('whisper', () => stopped.push('whisper'));
  controller.stopWhenLost('channel_join', () => stopped.push('channel_join'));
  const opened = vi.fn();
  controller.openFeatures = opened;

  // Refusing the tab alone takes `channel_join`, `ptt` and `whisper` with it, which makes the four
  // rights in the sentence and in the list handed to `openFeatures`.
  granted.ptt_tab = false;
  await vi.advanceTimersByTimeAsync(29_000);
  expect([asked, said()]).toEqual([0, []]);
  await vi.advanceTimersByTimeAsync(1_000);

  expect(stopped).toEqual(['whisper', 'channel_join']);
  expect(said()).toEqual(['warning: The Talk tab and 3 more were turned off for your account.']);
  AppNotifications.instance.showing.value[0]?.action?.run();
  expect(opened).toHaveBeenCalledWith(['ptt_tab', 'channel_join', 'ptt', 'whisper']);

  // Two more rounds bring the same answer. They count as refreshes, 3 in all, but stop nothing a
  // second time.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(stopped).toHaveLength(2);
  expect(controller.refreshes.value).toBe(3);
});

describe('the sentence', () => {
  it.each([
    [{ whisper: false }, {}, 'warning: Whispering was turned off for your account.'],
    [{}, { whisper: false }, 'info: Whispering was turned on for your account.'],
    [
      {},
      { ptt: false, whisper: false },
      'info: Talking on a channel and 1 more were turned on for your account.',
    ],
    [
      { ptt: false, whisper: false },
      { send_video: false },
      'warning: Your access changed: Sending video turned on, Talking on a channel and 1 more turned off.',
    ],
    [
      { silence_system_messages: false },
      {},
      'warning: silence_system_messages was turned off for your account.',
    ],
    [{ chat_tab: false }, { chat_tab: false, chat_pin: false }, undefined],
  ])('after %j, where it was %j', async (now, before, sentence) => {
    // Stopping and resuming makes `before` the baseline without a card about it. In the last row
    // the stored maps differ, yet `chat_pin` was already refused through `chat_tab`, so no answer
    // changes and nothing is said.
    controller.stop();
    const all = granted;
    await AppPermissions.store(store, { ...all, ...before });
    controller.resume();
    // Read after `resume`, because starting again counts as a change itself.
    const changes = controller.changes.value;
    await AppPermissions.store(store, { ...all, ...now });
    expect(said()).toEqual(sentence ? [sentence] : []);
    expect(controller.changes.value - changes).toBe(sentence ? 1 : 0);
  });
});

it('tells whoever comes back of all that differs from what they have read', async () => {
  // The lifecycle is shared by the tests, and one that fails while hidden would leave the next
  // ones hidden as well.
  onTestFinished(() => appLifecycle.next('resumed'));
  const without = (...keys: string[]) =>
    AppPermissions.store(store, { ...granted, ...Object.fromEntries(keys.map((key) => [key, false])) });
  appLifecycle.next('hidden');
  await without('whisper');
  await without('whisper', 'send_video');
  // Whispering is back to what the person knows and drops out of the news. With `ptt` refused
  // next, two rights differ from the last card read: `send_video`, named first because it precedes
  // `ptt` in `capabilities`, and 1 more.
  await without('send_video');
  await without('send_video', 'ptt');
  appLifecycle.next('resumed');
  expect(said()).toEqual(['warning: Sending video and 1 more were turned off for your account.']);

  const { showing } = AppNotifications.instance;
  // Removing the card counts as having read it, so from here on the known state has `send_video`
  // and `ptt` refused. Going away and returning to exactly that state leaves nothing to tell.
  AppNotifications.instance.remove(showing.value[0]?.id ?? expect.fail());
  appLifecycle.next('hidden');
  await without('ptt');
  await without('send_video', 'ptt');
  appLifecycle.next('resumed');
  expect(said()).toEqual([]);
  await without('ptt');
  // This again equals the known state, but the app is in front now, so the change is told all the
  // same: the card before it said that the right was back.
  await without('send_video', 'ptt');
  expect(said()).toEqual(['warning: Sending video was turned off for your account.']);
});

it('takes another account for what it is, and then follows that one', async () => {
  const stop = vi.fn();
  controller.stopWhenLost('whisper', stop);
  const before = controller.changes.value;
  // Written straight under the other account's scoped key, so that his rights are in place before
  // he becomes the active one.
  await store.setStringValue('app_permissions::harbour::bob', JSON.stringify({ ...granted, whisper: false }));
  const bob = AccountProfileModel.fromJson({ id: 'bob', serverId: 'harbour', status: 'approved' });
  if (bob) await new AccountLocalDataSource(store).setActiveAccount(bob);
  expect(controller.changes.value).toBeGreaterThan(before);
  // Whispering was allowed for the former account and is refused for this one, yet nothing is
  // stopped or told. His own map becomes the baseline, which is why only `ptt` is news below.
  expect([stop.mock.calls.length, said()]).toEqual([0, []]);

  await AppPermissions.store(store, { ...granted, ptt: false, whisper: false });
  expect(said()).toEqual(['warning: Talking on a channel was turned off for your account.']);
});

it('asks when the server says that something moved, one question at a time', async () => {
  const moved = (action: LiveStateAction) => live.next({ action } as LiveStateChange);
  for (const action of ['messageArrived', 'alertRaised'] as const) moved(action);
  await vi.advanceTimersByTimeAsync(0);
  expect(asked).toBe(0);
  // Three events in a row ask for three refreshes before the first question has gone out, and all
  // three share it. Advancing by 0 lets the promises settle without reaching the poll.
  for (const action of ['channelGained', 'channelUpdated', 'accountUpdated'] as const) moved(action);
  await vi.advanceTimersByTimeAsync(0);
  expect(asked).toBe(1);

  controller.stop();
  moved('channelLost');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toBe(1);
  controller.resume();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(asked).toBe(2);
});

it('goes on after a question that failed', async () => {
  // A running controller ignores `start`, so the new question would not be taken up without this.
  controller.stop();
  let fails = true;
  controller.start(async () => (fails ? Promise.reject(new Error('offline')) : fetch()), store);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(controller.refreshes.value).toBe(0);
  fails = false;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(controller.refreshes.value).toBe(1);
});

/*
 * Runs a headset's calls for help on a channel from the fixtures, with time that the tests move on
 * by themselves. The helper below builds the channel, puts its store where the headset code looks
 * for preferences, and records words and notices in one list, so that their order is checked too.
 * Each test then raises, taps or lets time pass, and compares that list with the stages of the
 * call and with what the service was asked. The last test leaves the headset out and checks the
 * stored countdown against a clock that is changed.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { appLanguageController } from '../../ui/texts/appLanguageController.ts';
import { speakCuesWith } from '../sayOutLoud.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import { SosCountdownState } from './SosCountdownState.ts';
import { SosCountdownStore } from './SosCountdownStore.ts';
import { SosFromTheHeadset } from './SosFromTheHeadset.ts';
import { hooksToTheSos, onAChannelWithSos } from './SosInTest.fixture.ts';

/**
 * Takes seconds, also fractions of them.
 */
const pass = timeInTest();
microphoneInTest();
afterEach(() => {
  speakCuesWith(null);
  getIt.clear();
});

/**
 * The first "SOS: " is put there by the recorder below when a cue is flagged as one of a call for
 * help, so these texts check the flag too.
 */
const activating = 'SOS: SOS, for cancel tap again.';
const cancelled = 'SOS: SOS cancelled.';

/** On a channel, with what is said aloud and shown in the phone's notices. */
async function headset({ isInFront = true } = {}) {
  const here = await onAChannelWithSos(pass);
  await getIt.builtNow(SharedPrefsStorageService, async () => here.store);
  const did: string[] = [];
  speakCuesWith(async (text, { isSos }) => did.push(`${isSos ? 'SOS: ' : ''}${text}`));
  const own = new SosFromTheHeadset();
  own.hooks = {
    ...hooksToTheSos(here),
    isInFront: () => isInFront,
    showOwnSosNotice: () => did.push('notice'),
    clearOwnSosNotice: () => did.push('notice gone'),
  };
  // The order matters: a countdown is stopped first, and a call that is out is ended if there was
  // none.
  const tap = async () => (await own.cancelIfCounting()) || (await own.endIfInProgress());
  return { ...here, own, did, tap };
}

describe('a call for help from a headset', () => {
  it('counts down, goes out, and is taken back with one tap whenever that comes', async () => {
    const { own, stands, did, tap, asked, store } = await headset();
    await own.raise();
    await own.raise();
    // One second short of the ten that it counts, so nothing has gone out yet.
    await pass(9);
    expect(await tap()).toBe(true);
    expect([asked(), stands, store.keys().some((key) => key.startsWith('sos_countdown'))]).toEqual([
      [],
      ['counting', 'none'],
      false,
    ]);
    await own.raise();
    await pass(11);
    // Ignored, since the call is out: no third activation is in the list below.
    await own.raise();
    expect(stands.at(-1)).toBe('live');
    expect([await tap(), await tap()]).toEqual([true, false]);
    expect(asked()).toEqual(['ptt-start-sos', 'ptt-end-sos']);
    expect(did).toEqual([activating, 'notice gone', cancelled, activating, 'notice gone', cancelled]);
  });

  it("is told by a voice of the app's language", async () => {
    const { own } = await headset();
    const voices: string[] = [];
    speakCuesWith(async (_text, { languageTag }) => voices.push(languageTag));
    await own.raise();
    // Changed in mid-countdown, to show that the voice is chosen when the words are said.
    appLanguageController.next('fa');
    onTestFinished(() => appLanguageController.next('en'));
    await own.cancelIfCounting();
    expect(voices).toEqual(['en-US', 'fa-IR']);
  });

  it('that waits for a connection is taken back too, and never goes out', async () => {
    const { own, stands, tap, service, asked } = await headset({ isInFront: false });
    const { refuses } = service;
    // Set before the break, so that attempts to connect again fail as well.
    service.refuses = () => new Error('no network');
    service.breakConnection();
    await own.raise();
    await pass(30);
    expect(stands).toEqual(['counting', 'sending', 'waiting']);
    expect(await tap()).toBe(true);
    service.refuses = refuses;
    await pass(60);
    expect([stands.at(-1), asked()]).toEqual(['none', []]);
  });

  it('tells of itself in a notice until somebody looks, and so does one that has failed until they read it', async () => {
    const { own, did, session } = await headset({ isInFront: false });
    await own.raise();
    own.appCameBack();
    expect(did).toEqual(['notice', activating, 'notice gone']);
    // Past the countdown, so that leaving the channel makes a call fail that is no longer
    // counting. Its notice then stays, and the list keeps its three entries.
    await pass(11);
    session.joining.leaveChannel();
    own.appCameBack();
    expect(did).toHaveLength(3);
  });

  it('leaves a countdown that began elsewhere alone', async () => {
    const { own, sos, stands, tap } = await headset();
    // Begun without raise(), so the mark that makes a countdown the headset's own is not stored,
    // and a tap passes it by.
    sos.countDown(5);
    await own.raise();
    expect([await tap(), own.counting, stands]).toEqual([false, false, ['counting']]);
  });

  // The store's limits are 5 and 60, and the headset waits at least 10: "90" becomes 60, while
  // "soon" is no number, counts as 0, becomes 5 and then 10.
  it.each([
    ['5', 10],
    ['30', 30],
    ['90', 60],
    ['soon', 10],
  ])('waits as long as the person wants, within limits: %s', async (chosen, seconds) => {
    const { own, store, asked } = await headset();
    await store.setStringValue('sos_timer', chosen);
    await own.raise();
    await pass(seconds - 0.1);
    expect(asked()).toEqual([]);
    await pass(0.2);
    expect(asked()).toEqual(['ptt-start-sos']);
  });
});

it('can be tried out without sending anything', async () => {
  const { own, did, stands } = await headset();
  const token = own.beginPractice(600);
  await own.raise();
  // The practice countdown runs out here, which frees the next raise() to start another.
  await pass(10);
  await own.raise();
  expect(own.counting).toBe(true);
  own.endPractice(Symbol('another'));
  expect(own.practising).toBe(true);
  own.endPractice(token);
  expect([own.counting, own.practising]).toEqual([false, false]);
  own.beginPractice(600);
  // The 600 asked for were cut to 300, so it is over by now.
  await pass(300);
  expect(own.practising).toBe(false);
  expect([did, stands]).toEqual([[activating, activating], []]);
});

it('calls for help after a practice that should have ended while the phone slept', async () => {
  const { own, stands } = await headset();
  own.beginPractice(300);
  await own.raise();
  // Its timers stand still meanwhile.
  vi.setSystemTime(Date.now() + 300_000);
  // By the clock 0 ms of the practice are left, so its countdown no longer counts as running and
  // this one is real.
  await own.raise();
  expect(stands).toEqual(['counting']);
});

it('keeps the deadline of a countdown that is running, whatever becomes of the clock', async () => {
  const { store } = await headset();
  const first = await SosCountdownStore.ensureActive(store, 'ada', 10);
  const left = async (passed: number) => {
    await pass(passed);
    return SosCountdownState.remainingSeconds(first);
  };
  // This first reading also ties the deadline to the clock that can't be set; the readings after
  // the change rely on it.
  expect(await left(0)).toBe(10);
  vi.setSystemTime(Date.now() - 3_600_000);
  // After 8.999 s there are 1.001 s left, rounded up to 2; a millisecond later exactly 1; then
  // less than nothing, shown as 0.
  expect([await left(8.999), await left(0.001), await left(10)]).toEqual([2, 1, 0]);
  expect(await SosCountdownStore.ensureActive(store, 'ada', 60)).toEqual(first);

  // The page is loaded anew after that.
  const [started, deadline] = [3_600_000, 3_610_000].map((ahead) => new Date(Date.now() + ahead));
  // The deadline is 3610 s away, but the countdown's own length of 10 s caps it.
  expect(started && deadline && SosCountdownState.remainingSeconds({ started, deadline })).toBe(10);
});

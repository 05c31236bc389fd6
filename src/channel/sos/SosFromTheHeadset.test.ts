import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { speakCuesWith } from '../sayOutLoud.ts';
import { SosCountdownState, SosCountdownStore } from './SosCountdownStore.ts';
import { SosFromTheHeadset, type SosHooks } from './SosFromTheHeadset.ts';

let store: SharedPrefsStorageService;
let sos: SosFromTheHeadset;
/** What the app was told to show and to send, and what was said aloud. */
let did: string[];
let isInFront: boolean;
let page: 'sos' | 'sos_speak' | null;
let isOut: boolean;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  store = await memoryPrefs();
  await getIt.builtNow(SharedPrefsStorageService, async () => store);
  did = [];
  isInFront = true;
  page = null;
  isOut = false;
  speakCuesWith(async (text, { isSos }) => did.push(`${isSos ? 'SOS: ' : ''}${text}`));
  const hooks: SosHooks = {
    isInFront: () => isInFront,
    isOnAnSosScreen: () => page !== null,
    isOut: () => isOut,
    openCountdown: () => {
      did.push('countdown');
      page = 'sos';
    },
    sendSos: () => {
      did.push('sent');
      isOut = true;
    },
    openSosSpeak: () => {
      did.push('speak');
      page = 'sos_speak';
    },
    endSosAndLeave: () => {
      did.push('ended');
      page = null;
      isOut = false;
    },
    showOwnSosNotice: () => did.push('notice'),
    clearOwnSosNotice: () => did.push('notice gone'),
  };
  sos = new SosFromTheHeadset();
  sos.hooks = hooks;
});
afterEach(() => {
  speakCuesWith(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
  getIt.clear();
});

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const activating = 'SOS: SOS, for cancel tap again.';
const cancelled = 'SOS: SOS cancelled.';

describe('a call for help from a headset', () => {
  it('does not count down again while one is out unseen, so that the next tap ends that one', async () => {
    isInFront = false;
    await sos.raise();
    await pass(10);
    await sos.raise();
    expect([await sos.cancelIfCounting(), await sos.endIfInProgress()]).toEqual([false, true]);
    await sos.raise();
    expect(sos.counting).toBe(true);
  });

  it('counts down, goes out, and ends with a tap', async () => {
    await sos.raise();
    await sos.raise();
    expect(SosCountdownStore.readActive(store)).not.toBeNull();
    await pass(9.9);
    expect(did).toEqual(['countdown', activating]);
    await pass(0.1);
    expect(did.slice(2)).toEqual(['sent', 'speak']);
    expect(SosCountdownStore.readActive(store)).toBeNull();
    expect(await sos.cancelIfCounting()).toBe(false);
    expect(await sos.endIfInProgress()).toBe(true);
    expect(await sos.endIfInProgress()).toBe(false);
    expect(did.slice(4)).toEqual(['notice gone', 'ended', cancelled]);
  });

  it('is stopped by a tap, or on the screen', async () => {
    await sos.raise();
    expect(await sos.cancelIfCounting()).toBe(true);
    expect(did.slice(2)).toEqual(['notice gone', cancelled]);
    await sos.raise();
    await SosCountdownStore.clear(store);
    await pass(100);
    expect(did).not.toContain('sent');
    expect(sos.counting).toBe(false);
  });

  it('that was refused is not taken for sent, and is still shown to who comes back', async () => {
    isInFront = false;
    if (sos.hooks) sos.hooks.sendSos = () => {};
    await sos.raise();
    await pass(10);
    expect(await sos.endIfInProgress()).toBe(false);
    sos.appCameBack();
    expect(did).toContain('speak');
  });

  it('that nobody sees is shown as soon as somebody looks', async () => {
    isInFront = false;
    await sos.raise();
    expect(did).toEqual(['notice', activating]);
    sos.appCameBack();
    expect(did.slice(2)).toEqual(['countdown', 'notice gone']);
    page = null;
    await pass(10);
    sos.appCameBack();
    sos.appCameBack();
    expect(did.slice(4)).toEqual(['sent', 'speak', 'notice gone']);
  });

  it('goes out also when no screen opens and nothing can be stored', async () => {
    for (const write of ['setBoolValue', 'setStringValue'] as const) {
      const real = store[write].bind(store) as (key: string, value: unknown) => Promise<void>;
      vi.spyOn(store, write).mockImplementation(async (key: string, value: unknown) => {
        await real(key, value);
        throw new Error('The disk is full.');
      });
    }
    if (sos.hooks) {
      sos.hooks.openCountdown = () => {
        throw new Error('no such page');
      };
    }
    await sos.raise();
    await pass(10);
    expect(did).toContain('sent');
  });

  it.each([
    ['5', 10],
    ['30', 30],
    ['90', 60],
    ['soon', 10],
  ])('waits as long as the person wants, within limits: %s', async (chosen, seconds) => {
    await store.setStringValue('sos_timer', chosen);
    await sos.raise();
    await pass(seconds - 0.1);
    expect(did).not.toContain('sent');
    await pass(0.1);
    expect(did).toContain('sent');
  });
});

it('can be tried out without sending anything', async () => {
  const token = sos.beginPractice(600);
  await sos.raise();
  await pass(10);
  await sos.raise();
  expect(sos.counting).toBe(true);
  sos.endPractice(Symbol('another'));
  expect(sos.practising).toBe(true);
  sos.endPractice(token);
  expect([sos.counting, sos.practising]).toEqual([false, false]);
  sos.beginPractice(600);
  await pass(300);
  expect(sos.practising).toBe(false);
  expect(did).toEqual([activating, activating]);
});

it('leaves a countdown from elsewhere to its own page, while one for practice runs', async () => {
  await SosCountdownStore.ensureActive(store, 10);
  const token = sos.beginPractice(600);
  await sos.raise();
  expect([sos.counting, sos.willSend]).toEqual([true, false]);
  await sos.cancelIfCounting({ byThePerson: false });
  expect(SosCountdownStore.readActive(store)).not.toBeNull();
  sos.endPractice(token);
  await sos.raise();
  expect(sos.counting).toBe(false);
  await SosCountdownStore.clear(store);
  await sos.raise();
  expect([sos.counting, sos.willSend]).toEqual([true, true]);
});

it('keeps the deadline of a countdown that is running, and never counts for longer than at its start', async () => {
  const first = await SosCountdownStore.ensureActive(store, 10);
  await pass(20);
  expect(await SosCountdownStore.ensureActive(store, 60)).toEqual(first);
  expect(SosCountdownState.remaining(first)).toBe(0);
  const left = (milliseconds: number) => {
    vi.setSystemTime(first.deadline.getTime() - milliseconds);
    return SosCountdownState.remainingSeconds(first);
  };
  // The last one: the clock is put back by an hour.
  expect([left(1001), left(1000), left(3_600_000)]).toEqual([2, 1, 10]);
});

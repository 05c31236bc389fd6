// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DeviceNetwork } from './DeviceNetwork.ts';
import { NetworkChangeWatch } from './NetworkChangeWatch.ts';
import { NetworkInfoBloc } from './NetworkInfoBloc.ts';
import { PttNetworkTransitionTracker } from './PttNetworkTransitionTracker.ts';

/** A phone's browser, which knows the kind of its network. */
const connection = Object.assign(new EventTarget(), { type: 'wifi' });

/**
 * The connection object tells of each move, the window only when the device goes offline or comes
 * back. The old onLine value has to be read before the spy replaces it, or the two would never
 * differ.
 */
function moveTo(type: string): void {
  const wasOnline = navigator.onLine;
  connection.type = type;
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(type !== 'none');
  connection.dispatchEvent(new Event('change'));
  if (wasOnline !== navigator.onLine) window.dispatchEvent(new Event(wasOnline ? 'offline' : 'online'));
}

// All tests share one connection object, so each starts by going back to wifi, whatever the last
// one left behind.
beforeEach(() => {
  vi.useFakeTimers();
  Object.defineProperty(navigator, 'connection', { value: connection, configurable: true });
  moveTo('wifi');
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('NetworkChangeWatch', () => {
  // Only the date goes back, by an hour; the fake timers run on. A quiet time that was measured by
  // the date would not be over after this second, though it needs just 600 ms.
  it('tells in time when the phone sets its clock back by the new network', () => {
    const roadChanged = vi.fn();
    new NetworkChangeWatch().start(roadChanged);
    moveTo('cellular');
    vi.setSystemTime(Date.now() - 3_600_000);
    vi.advanceTimersByTime(1000);
    expect(roadChanged).toHaveBeenCalledOnce();
  });

  // The first five seconds show that the network found at the start is no news. The last move
  // comes at 400 ms and the loop ends at 600, so 399 ms more make 599 ms of quiet, and one more
  // completes the 600. Each move before that starts the wait again.
  it('tells once of a new network, when the device has settled on it', () => {
    const roadChanged = vi.fn();
    new NetworkChangeWatch().start(roadChanged);
    vi.advanceTimersByTime(5000);
    expect(roadChanged).not.toHaveBeenCalled();

    for (const type of ['cellular', 'wifi', 'cellular']) {
      moveTo(type);
      vi.advanceTimersByTime(200);
    }
    vi.advanceTimersByTime(399);
    expect(roadChanged).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(roadChanged).toHaveBeenCalledTimes(1);
  });

  // The first call fails on purpose. If that failure got into the stream, it would end the
  // subscription and the second round would count no call. The timers are advanced asynchronously
  // so that the promise of one call can settle before the next change. Coming back to the same
  // wifi counts as a change too.
  it('says nothing when the network goes, and tells when it is back, whatever became of it before', async () => {
    const roadChanged = vi.fn().mockRejectedValueOnce(new Error('no host'));
    new NetworkChangeWatch().start(roadChanged);
    for (const calls of [1, 2]) {
      moveTo('none');
      await vi.advanceTimersByTimeAsync(5000);
      expect(roadChanged).toHaveBeenCalledTimes(calls - 1);
      moveTo('wifi');
      await vi.advanceTimersByTimeAsync(5000);
      expect(roadChanged).toHaveBeenCalledTimes(calls);
    }
  });
});

// The first true is the value that a BehaviorSubject hands to a new subscriber. The gap of 2000 ms
// is shorter than the 3000 that must be quiet, and the wifi after it finds the state still true,
// so nothing is sent. The longer gap gives false, and the mobile network true again.
it('NetworkInfoBloc tells of a network that stays away, not of a short gap', () => {
  const bloc = new NetworkInfoBloc();
  const told: boolean[] = [];
  bloc.state.subscribe(({ isConnected }) => told.push(isConnected));
  for (const [type, lasts] of [
    ['none', 2000],
    ['wifi', 4000],
    ['none', 4000],
    ['cellular', 4000],
  ] as const) {
    moveTo(type);
    vi.advanceTimersByTime(lasts);
  }
  expect(told).toEqual([true, false, true]);
  bloc.close();
});

// Going from wifi to none gives null while the flag is false, and so does the same none again with
// the flag true. The last call shows that none was remembered all the same.
it('PttNetworkTransitionTracker compares with the last network, also with one from before the channel', () => {
  const tracker = new PttNetworkTransitionTracker();
  expect(tracker.observe('wifi', true)).toBeNull();
  expect(tracker.observe('none', false)).toBeNull();
  expect(tracker.observe('none', true)).toBeNull();
  expect(tracker.observe('mobile', true)).toEqual({ from: 'none', to: 'mobile' });
});

// The browser says `cellular` where the app says `mobile`. A type that the app has no word for
// must give null and not a sentence with a gap in it.
it('DeviceNetwork names the network only where the browser knows it', () => {
  moveTo('cellular');
  expect(DeviceNetwork.describe()).toBe('This app is on mobile data');
  moveTo('unknown');
  expect(DeviceNetwork.describe()).toBeNull();
});

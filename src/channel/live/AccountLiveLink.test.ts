/*
 * Checks when the account's own line to the voice service opens, gives way and tries again. Each
 * test has a fresh link over a fake voice service, whose lists of sockets and connects show what
 * the link did. The clock is fake, so retries come due only as `pass` moves it. Opening waits for
 * the sign-in check and the admission, so even an immediate one needs a `pass()` before it can be
 * seen, while closing shows at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { getIt } from '../../services.ts';
import { FakeVoiceService } from '../session/SessionInTest.fixture.ts';
import { AccountLiveLink } from './AccountLiveLink.ts';
import { LiveStateService } from './LiveStateService.ts';

let service: FakeVoiceService;
let link: AccountLiveLink;
let liveState: LiveStateService;
const requestRtcAdmission = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  service = new FakeVoiceService();
  link = new AccountLiveLink(service.openSocket);
  liveState = new LiveStateService();
  requestRtcAdmission.mockReset().mockResolvedValue({
    admissionToken: 'cvrtc_presence',
    signalingUrl: 'https://voice.example/rtc/signaling',
  });
  const remote = Object.assign(Object.create(null), { requestRtcAdmission });
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () => remote);
  getIt.lazySingleton(LiveStateService, () => liveState);
});
afterEach(() => {
  // Stops first, while the clock is still the fake one on which a retry may be waiting.
  link.stop();
  getIt.clear();
  vi.useRealTimers();
});

/**
 * Without seconds it moves no time, but lets the promises that are under way settle.
 */
const pass = (seconds = 0) => vi.advanceTimersByTimeAsync(seconds * 1000);
const isOpen = () => service.sockets.at(-1)?.connected ?? false;

it('brings the news of the account, and asks for what was missed', async () => {
  const changes: string[] = [];
  liveState.changes.subscribe(({ action }) => changes.push(action));
  link.start();
  await pass();
  expect(requestRtcAdmission).toHaveBeenCalledWith('presence', 'presence');
  expect(service.connects).toMatchObject([
    { address: 'https://voice.example:443/rtc/signaling', token: 'cvrtc_presence' },
  ]);
  // "updated" has no meaning of its own among the operations, so the event counts as a plain
  // channel update.
  service.tell('live:channel-changed', { event_id: '1', data: { operation: 'updated', channel_id: '11' } });
  expect(changes).toEqual(['refillNeeded', 'channelUpdated']);
});

it('makes way for a channel, and comes back after it', async () => {
  link.yieldToChannelSocket();
  link.start();
  // A link that has yielded does not even plan a retry, so no length of time may bring a socket.
  await pass(100);
  expect(service.sockets).toEqual([]);
  link.takeOverFromChannelSocket();
  await pass();
  expect(isOpen()).toBe(true);
  link.yieldToChannelSocket();
  expect(isOpen()).toBe(false);
});

it('is made anew on another network, where it is wanted', async () => {
  link.comeToAnotherNetwork();
  await pass();
  expect(service.sockets).toHaveLength(0);
  link.start();
  await pass();
  link.comeToAnotherNetwork();
  await pass();
  expect(service.sockets.map(({ connected }) => connected)).toEqual([false, true]);
  // The link is still wanted here, but a channel has the line. So another network must not bring a
  // third socket.
  link.yieldToChannelSocket();
  link.comeToAnotherNetwork();
  await pass();
  expect(service.sockets).toHaveLength(2);
});

it('tries again after 2, 5, 10, 20, 40 and 60 seconds, and from the start after a success', async () => {
  service.refuses = () => new Error('websocket error');
  link.start();
  await pass(200);
  const at = service.connects.map(({ at }) => at);
  // Refused each time, the link connects at 0, 2, 7, 17, 37, 77, 137 and 197 seconds. The longest
  // wait repeats, and the next attempt is due at 257.
  expect(at.slice(1).map((time, index) => Math.round((time - (at[index] ?? 0)) / 1000))).toEqual([
    2, 5, 10, 20, 40, 60, 60,
  ]);
  service.refuses = () => undefined;
  // This reaches second 260, past the attempt at 257. Its success sets the count back, so the
  // break is followed by a wait of 2 seconds and not of 60.
  await pass(60);
  service.breakConnection();
  await pass(2);
  expect(isOpen()).toBe(true);
});

it('waits a minute when nobody is signed in', async () => {
  const signedIn = vi.fn(async () => false);
  link.start(signedIn);
  await pass(59);
  expect(signedIn).toHaveBeenCalledOnce();
  signedIn.mockResolvedValue(true);
  await pass(1);
  expect(isOpen()).toBe(true);
});

it('is over when it is stopped or the account leaves, whatever is on its way', async () => {
  link.start();
  // The admission is still awaited here. Stopping takes the attempt away, so its late answer must
  // not open anything.
  link.stop();
  await pass(100);
  expect(isOpen()).toBe(false);
  link.start();
  await pass();
  expect(isOpen()).toBe(true);
  link.stop();
  await pass(100);
  expect(isOpen()).toBe(false);
});

it('opens as soon as somebody comes back to the app, whose next attempt might be a minute away', async () => {
  link.appCameBack();
  await pass();
  expect(service.sockets).toEqual([]);
  service.refuses = () => new Error('websocket error');
  link.start();
  await pass(200);
  service.refuses = () => undefined;
  await pass(1);
  expect(isOpen()).toBe(false);
  // The phone's own connection is only coming back.
  requestRtcAdmission.mockRejectedValueOnce(new Error('offline'));
  // The count starts again at once, so the rejected admission costs 2 seconds. Without that, the
  // next attempt would be the one at 257.
  link.appCameBack();
  await pass(2);
  expect(isOpen()).toBe(true);
  const { length } = service.sockets;
  link.appCameBack();
  await pass();
  expect([isOpen(), service.sockets.length]).toEqual([true, length]);
});

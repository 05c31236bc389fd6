/*
 * Checks what the heartbeat reports to the server about the person, and when. The store holds a
 * token, and the client's `post` is replaced, so each report lands in `said` in the order it was
 * sent and gets `answer` back. A report's content is fixed when it starts, and what happens before
 * it is answered goes into the next one. The tests therefore place their `pass` calls with care:
 * without one, the first report is still on its way.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerApiClient } from '../../account/requests/CustomerApiClient.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { LivingWindow } from '../../host/LivingWindow.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { channel } from '../start.ts';
import { PresenceHeartbeat } from './PresenceHeartbeat.ts';

let store: Awaited<ReturnType<typeof memoryPrefs>>;
let answer: unknown;
const said: unknown[] = [];

beforeEach(async () => {
  vi.useFakeTimers();
  said.length = 0;
  answer = { ok: true, data: {} };
  store = await memoryPrefs();
  await store.setSecureStringValue('api_token', 'secret');
  await getIt.builtNow(SharedPrefsStorageService, async () => store);
  const http = CustomerApiClient.instance.dioFor(store);
  vi.spyOn(http, 'post').mockImplementation(async (path, body) => {
    // Noted before the failure is thrown, so reports that fail are counted as well.
    said.push([path, body]);
    if (answer instanceof Error) throw answer;
    return { status: 200, data: answer };
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  getIt.clear();
});

const pass = (seconds = 0) => vi.advanceTimersByTimeAsync(seconds * 1000);
const here = (on_channel: string) => [
  '/presence/here',
  { session_token: 'secret', on_screen: true, on_channel },
];
/**
 * Off the screen the channel is left empty, even where the heartbeat still remembers one.
 */
const away = ['/presence/here', { session_token: 'secret', on_screen: false, on_channel: '' }];

it('says every 30 seconds that the person looks at the app, and at once where they are', async () => {
  const heartbeat = new PresenceHeartbeat();
  heartbeat.standingOn('Harbour');
  heartbeat.onScreen();
  heartbeat.onScreen();
  await pass(30);
  // Naming the channel before the app is on screen sends nothing, and the second `onScreen` starts
  // no second timer. That leaves one report at once and one after 30 seconds.
  expect(said).toEqual([here('Harbour'), here('Harbour')]);
  // Without its spaces this is the same channel, so nothing is sent.
  heartbeat.standingOn(' Harbour ');
  heartbeat.standingOn('');
  await pass();
  heartbeat.offScreen();
  await pass(60);
  expect(said.slice(2)).toEqual([here(''), away]);
});

it('hands on what a supporter asks for, and lets go of them at sign-out', async () => {
  const heartbeat = new PresenceHeartbeat();
  const liveDebug = { heardFromPresence: vi.fn(), stop: vi.fn(async () => {}) };
  heartbeat.liveDebug = liveDebug;
  heartbeat.onScreen();
  await pass();
  // Here the key is there with null in it, which is handed on. The first answer had no such key,
  // and so nothing was heard from it.
  answer = { data: { debug: null } };
  await pass(30);
  expect(liveDebug.heardFromPresence.mock.calls).toEqual([[null]]);
  await heartbeat.stop();
  expect(liveDebug.stop).toHaveBeenCalledWith('signed_out');
  expect(said.at(-1)).toEqual(away);
});

it('says nothing, and leaves supporters where they are, when the app goes on in another window', async () => {
  const heartbeat = PresenceHeartbeat.instance;
  const liveDebug = { heardFromPresence: vi.fn(), stop: vi.fn(async () => {}) };
  heartbeat.liveDebug = liveDebug;
  const visit = new AccountVisit({ scopeId: 's', accountId: 'ada', serverId: 'harbour' });
  void channel.accountCame?.presence?.(visit, {} as never);
  await pass();
  // Set before the visit ends, because the heartbeat looks at it when it is stopped.
  LivingWindow.instance.goesOnElsewhere = true;
  // Both objects are shared and outlive the test, and clearing `getIt` does not reset them.
  onTestFinished(() => {
    LivingWindow.instance.goesOnElsewhere = false;
    heartbeat.liveDebug = null;
  });
  visit.end();
  await pass(60);
  // In 60 seconds a running timer would have reported twice more, so the timer has stopped
  // although nothing was said of it.
  expect([liveDebug.stop.mock.calls, said]).toEqual([[], [here('')]]);
});

it('has the last word at sign-out, also behind a report that is still on its way', async () => {
  const heartbeat = new PresenceHeartbeat();
  heartbeat.onScreen();
  // The first report is not answered yet. Stopping makes another one due behind it and waits for
  // that too.
  await heartbeat.stop();
  await pass(60);
  expect(said).toEqual([here(''), away]);
});

it('tells what has changed while a report was on its way', async () => {
  const heartbeat = new PresenceHeartbeat();
  heartbeat.onScreen();
  heartbeat.standingOn('Harbour');
  heartbeat.offScreen();
  await pass(60);
  heartbeat.onScreen();
  heartbeat.standingOn('');
  await pass();
  // Harbour was entered and the screen left during the first report, so only the latest state,
  // away, follows it. The channel is kept meanwhile and told on the return.
  expect(said).toEqual([here(''), away, here('Harbour'), here('')]);
  heartbeat.offScreen();
  await pass();
  // Another page may have said meanwhile that they are away.
  heartbeat.onScreen();
  heartbeat.offScreen();
  heartbeat.onScreen();
  await pass();
  // Leaving and returning during one report ends in the same state, yet it is told again, since
  // reports are not compared with the one before.
  expect(said.slice(5)).toEqual([here(''), here('')]);
  heartbeat.offScreen();
});

it('goes on after a failure, and says nothing of somebody who is signed out', async () => {
  const heartbeat = new PresenceHeartbeat();
  answer = new Error('no network');
  heartbeat.onScreen();
  await pass(30);
  // A failed report is not repeated at once. The timer goes on, and the second one is simply its
  // next beat.
  expect(said).toHaveLength(2);
  await PresenceHeartbeat.sayAway(store);
  expect(said.at(-1)).toEqual(['/presence/here', { session_token: 'secret', on_screen: false }]);
  await store.removeSecureKey('api_token');
  await pass(60);
  await PresenceHeartbeat.sayAway(store);
  // The timer is still running and has come due twice, but without a token neither it nor
  // `sayAway` sends anything.
  expect(said).toHaveLength(3);
  heartbeat.offScreen();
});

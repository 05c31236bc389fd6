/*
 * Checks that what the server wants told reaches the phone once and in time, whether by the live
 * line, by push or by catching up after a break. The tests start from alertsInTest and put the
 * services they need in place before Reachability starts. Then they play the server: wakes adds an
 * alert there, and disturb delays or drops the answers on one path. What comes out is read from
 * the calls to AlertCentre's raise, from the notices posted, or from the push tokens that the
 * server holds.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { pushTokensOf, wakes } from '../../../server/wake/verbs.fixture.ts';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { pushChannel } from '../../host/channels/pushChannel.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { getIt } from '../../services.ts';
import { alertsInTest } from '../AlertsInTest.fixture.ts';
import { AlertCentre } from '../centre/AlertCentre.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { Reachability } from './Reachability.ts';

it('makes up for what came during a break, though the app stayed in front', async () => {
  const { server } = await alertsInTest();
  const line = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => line);
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, ...new SessionEvents() }));
  const raised: string[] = [];
  vi.spyOn(AlertCentre.instance, 'raise').mockImplementation(async ({ title }) => void raised.push(title));
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  await Reachability.refresh();

  wakes(server, 'jonas', { kind: 'sos', title: 'Mei needs help', body: 'On the ridge' });
  // The SOS waits on the server, but the request that would fetch it fails. The refresh ends
  // without it and raises nothing.
  server.disturb('/wake/pending', { drop: true });
  await Reachability.refresh();
  expect(raised).toEqual([]);
  // Only the line says that it is back, and no lifecycle event is sent. That word alone must lead
  // to another fetch.
  line.refillNeeded('connection-returned');
  await vi.waitFor(() => expect(raised).toEqual(['Mei needs help']));
});

it('sounds no SOS again after a reload, whatever has come over a steady line since', async () => {
  const { server, store } = await alertsInTest();
  const line = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => line);
  const raising = vi.spyOn(AlertCentre.instance, 'raise').mockResolvedValue();
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  await Reachability.refresh();
  // The server holds the alert, and the line delivers it under the same wake_id. A later catch-up
  // can therefore tell that it has been raised already.
  const comes = (kind: 'sos' | 'message') => {
    const news = { kind, title: 'Mei Chen', body: 'Words' };
    const { id } = wakes(server, 'jonas', news);
    line.handle('live:alert', { event_id: `alert-${id}`, data: { ...news, wake_id: id } });
  };
  comes('sos');
  for (let count = 0; count < 301; count++) comes('message');
  // One SOS and 301 messages make 302. The reload must wait until they are through, or what is
  // still under way would blur the result.
  await vi.waitFor(() => expect(raising).toHaveBeenCalledTimes(302), 4000);

  const raised: string[] = [];
  // A new object that reads through to the same stored values. Anything remembered for the old
  // store object itself is not found under this one, as after a reload.
  const reloaded = new WakeServiceClient(Object.create(store));
  // The first may share a run of the page before.
  for (const _ of [1, 2])
    await reloaded.catchUp({ somebodyIsLooking: true, raise: async ({ kind }) => void raised.push(kind) });
  expect(raised).toEqual([]);
});

it('has the server know how to wake this phone once the line is back on which it could not be told', async () => {
  const { server } = await alertsInTest();
  const line = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => line);
  vi.spyOn(pushChannel, 'token').mockResolvedValue('phone');
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  // The phone has a token, but the request that would hand it over is dropped, so the server knows
  // no way to wake it.
  server.disturb('/wake/subscribe', { drop: true });
  await Reachability.refresh();
  expect(pushTokensOf(server, 'jonas')).toEqual([]);
  // Nothing else prompts a second try. Without one the phone would stay out of reach of a push
  // although the line is back.
  line.refillNeeded('connection-returned');
  await vi.waitFor(() => expect(pushTokensOf(server, 'jonas')).toEqual(['phone']));
});

it('takes nothing for old that comes once the server can wake a phone that is new there', async () => {
  const { server } = await alertsInTest();
  vi.spyOn(pushChannel, 'token').mockResolvedValue('phone');
  const raised: string[] = [];
  vi.spyOn(AlertCentre.instance, 'raise').mockImplementation(async ({ title }) => void raised.push(title));
  // The first listing takes 300 milliseconds, while the subscription goes through. The message
  // arrives between the two, and must not be put down as something that was there before this
  // phone.
  server.disturb('/wake/pending', { after: 300 });
  const refreshed = Reachability.refresh();
  await vi.waitFor(() => expect(pushTokensOf(server, 'jonas')).toEqual(['phone']));
  wakes(server, 'jonas', { kind: 'message', title: 'Mei Chen', body: 'Are you there?' });
  await refreshed;
  await Reachability.refresh();
  // Two refreshes have run by now, so this also shows that the message is raised once and not
  // again.
  expect(raised).toEqual(['Mei Chen']);
});

it.each([
  ['is silent', { after: 3000 }, 'Somebody needs help'],
  ['can not be reached', { drop: true, times: 9 }, 'Somebody needs help'],
  ['answers', {}, 'Mei needs help'],
] as const)(
  'tells at once of an SOS by push, with the live line down, while the server %s',
  async (_what, how, told) => {
    const { server, store } = await alertsInTest();
    getIt.lazySingleton(LiveStateService, () => new LiveStateService());
    getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, ...new SessionEvents() }));
    const arrivals = new Subject<Record<string, unknown>>();
    vi.spyOn(pushChannel, 'arrivals', 'get').mockReturnValue(arrivals);
    const raised: string[] = [];
    const raising = vi.spyOn(AlertCentre.instance, 'raise');
    const running = Reachability.start();
    onTestFinished(() => running.unsubscribe());
    // Catches up before anything is sent, so that what follows can't be taken for what was there
    // at the start.
    await new WakeServiceClient(store).catchUp(AlertCentre.instance);
    // The phone is still showing what came before.
    const allAreShown = new Subject<void>();
    onTestFinished(() => allAreShown.next());
    // From here a raise stays pending until the test ends. The catch-up that brings Mei's message
    // hangs in it, and the SOS must not have to queue behind it.
    raising.mockReturnValue(firstValueFrom(allAreShown));
    wakes(server, 'jonas', { kind: 'message', title: 'Mei', body: 'Where are you?' });
    void new WakeServiceClient(store).catchUp(AlertCentre.instance);
    await vi.waitFor(() => expect(raising).toHaveBeenCalledOnce());
    // The earlier raise is still pending. New ones are noted and end at once.
    raising.mockImplementation(async ({ title }) => void raised.push(title));

    const { id } = wakes(server, 'jonas', { kind: 'sos', title: 'Mei needs help', body: 'On the ridge' });
    server.disturb('/wake/pending', how);
    // The push carries a number and a kind but no name. The name can only come from the server, so
    // without its answer the title has to be 'Somebody needs help'.
    arrivals.next({ wake_id: String(id), kind: 'sos' });
    await vi.waitFor(() => expect(raised).toEqual([told]), 4000);
    await Reachability.refresh();
    // The refresh may find the same SOS on the server's list. It has been told by push, so it is
    // not raised again.
    expect(raised).toEqual([told]);
  },
);

it.each([
  ['the directory knows who calls', 1, 'Mei Chen needs help'],
  ['the server names them later', 99, 'Somebody needs help'],
])('names whoever calls for help over a slow line: %s', async (_what, from_user_id, atFirst) => {
  const { server, store, posted } = await alertsInTest();
  getIt.lazySingleton(LiveStateService, () => new LiveStateService());
  // Only user 1 is known. A push from 99 finds no name on the phone.
  DirectoryNames.instance.rememberAll([{ id: 1, name: 'Mei Chen', handle: '', role: '' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  const arrivals = new Subject<Record<string, unknown>>();
  vi.spyOn(pushChannel, 'arrivals', 'get').mockReturnValue(arrivals);
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  await new WakeServiceClient(store).catchUp(AlertCentre.instance);

  const { id } = wakes(server, 'jonas', { kind: 'sos', title: 'Mei Chen needs help', body: 'On the ridge' });
  // The alert centre outlives the test, so its memory of this number is cleared for the next one.
  onTestFinished(() => AlertCentre.instance.forgetRaised(`${id}`));
  // The answer takes three seconds, so the first notice has to be posted from what the push and
  // the directory give.
  server.disturb('/wake/pending', { after: 3000 });
  arrivals.next({ wake_id: String(id), kind: 'sos', from_user_id });
  await vi.waitFor(() => expect(posted).toEqual([atFirst]), 4000);
  // Once the server has answered, the notice is posted again under its title. Where the directory
  // knew the name, the same title is therefore posted twice.
  await vi.waitFor(() => expect(posted).toEqual([atFirst, 'Mei Chen needs help']), 4000);
});

it.each([
  [
    "is told though this account's server has passed its number",
    'api_session_present',
    ['Somebody needs help'],
  ],
  [
    'is told where another account can renew its session',
    'api_refresh_session_present',
    ['Somebody needs help'],
  ],
  ['is over where everybody else has signed out', null, []],
] as const)('an SOS by push that the server does not list %s', async (_what, session, told) => {
  const { store } = await alertsInTest();
  getIt.lazySingleton(LiveStateService, () => new LiveStateService());
  const arrivals = new Subject<Record<string, unknown>>();
  vi.spyOn(pushChannel, 'arrivals', 'get').mockReturnValue(arrivals);
  const raise = vi.spyOn(AlertCentre.instance, 'raise').mockResolvedValue();
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  const { accountId, serverId, scopeId } = CustomerAccountScope.accountInForce(store) ?? expect.fail();
  // Two accounts are on this phone. The first is the one in force, and the second is signed in
  // only where the row names a session key.
  const profiles = [
    { id: accountId, server_id: serverId },
    { id: 'b', server_id: 'b' },
  ];
  await store.setStringValue('account_profiles', JSON.stringify(profiles));
  await store.setBoolValue(`api_session_present::${scopeId}`, true);
  if (session) await store.setBoolValue(`${session}::b::b`, true);
  const { answered } = new WakeServiceClient(store);
  // Numbers up to 400 count as dealt with for the account in force. Of the two pushes below, 7
  // lies behind that mark and 407 ahead of it.
  await answered.startAt(400);

  // Watched but not replaced, so the real answer decides and the test can count how often it was
  // asked for.
  const listing = vi.spyOn(WakeServiceClient.prototype, 'stillHolds');
  for (const wake_id of ['7', '407'])
    arrivals.next({ wake_id, kind: 'sos', scope: 'private', from_user_id: '7', message_id: '5' });
  // Where there is one account, nothing needs to be asked about a number that its server has passed.
  await vi.waitFor(() => expect(listing).toHaveResolvedTimes(session ? 2 : 1), 4000);
  // Both pushes must fare alike, so what the row expects is doubled: two alerts where another
  // account may be meant, and none where there is no other.
  expect(raise.mock.calls.map(([{ title }]) => title)).toEqual([...told, ...told]);
  // The push names a scope and a message, but the SOS may belong to the other account. The alert
  // must not lead into a conversation of this one.
  expect(raise.mock.calls.every(([alert]) => !NoticeRoute.leadsToAMessage(alert))).toBe(true);
});

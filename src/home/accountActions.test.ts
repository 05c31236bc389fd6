/*
 * Runs the account actions against a pretended server, on a new device that holds two sessions:
 * Ada on harbour and Carla on airport, with Carla active. Each test changes one condition, such as
 * how long a server is trusted or how a guest's visit ends, and then runs the action. The outcome
 * is read from the active account, from the requests that reached the server, or from what was
 * called on the channel or spoken.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { ServerProfileLocalDataSource } from '../account/servers/ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from '../account/servers/ServerProfileRepository.ts';
import { FakeCustomerServer } from '../account/session/FakeCustomerServer.fixture.ts';
import { newDevice, serverProfile } from '../account/session/newDevice.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { beginVisit } from '../account/visit/beginVisit.ts';
import { tellTheSubjects } from '../app/shell/tellTheSubjects.ts';
import { CallFlow } from '../calls/CallFlow.ts';
import { CallState } from '../calls/records/CallState.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import { LivePlaceKeeper } from '../chat/LivePlaceKeeper.ts';
import { LiveDebug } from '../diagnostics/LiveDebug.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { getIt } from '../services.ts';
import { Pages } from '../ui/pages/Pages.ts';
import {
  accountsWithASession,
  endGuestVisit,
  nextAccount,
  signOut,
  switchToAccount,
} from './accountActions.ts';
import { meActions } from './me/meActions.tsx';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;

beforeEach(async () => {
  server = new FakeCustomerServer();
  // Making way tells the subjects, as in the app. The test of the call, the support session and
  // the live places depends on this to have them ended before the switch.
  device = await newDevice({ makeWay: () => tellTheSubjects('makingWay') });
  const { servers, repository } = device;
  getIt.lazySingleton(ServerProfileLocalDataSource, () => servers);
  getIt.lazySingleton(
    ServerProfileRepository,
    () => new ServerProfileRepository(servers, { validateServer: () => Promise.reject(new Error('asked')) }),
  );
  const login = (loginIdentifier: string) =>
    repository.login({ loginIdentifier, password: 'right', panelCode: '', connectionCode: '' });
  // The order decides who belongs where: Ada signs in before airport is made the active server,
  // Carla after it. The last to sign in is the active account.
  await login('ada');
  await servers.setActiveServer(serverProfile('airport'));
  await login('carla');
});

it.each([
  ['goes on with the account of another server', 1, 'harbour:ada'],
  ['leaves nobody in when that server has to prove itself again', -1, null],
])('signing out %s', async (_what, trustedFor, next) => {
  // trustedFor counts minutes: 1 gives a proof that holds for another 60,000 ms, -1 one that ran
  // out a minute ago. In the second case proofPageFor gives a path instead of null, so nextAccount
  // passes Ada over and finds nobody.
  const harbour = { ...serverProfile('harbour'), trustExpiresAt: new Date(Date.now() + trustedFor * 60_000) };
  await device.servers.saveServers([harbour, serverProfile('airport')]);
  // The question before it promises the same.
  expect((await nextAccount(device.store))?.id ?? null).toBe(next);
  // nextAccount was asked above while Carla was still in force. signOut asks it again once she is
  // out, and must come to the same account.
  await signOut(device.store);
  expect(CustomerAccountScope.activeAccountId(device.store)).toBe(next);
});

it('goes to an account whose server gave no new proof only after somebody has had that server checked', async () => {
  const harbour = { ...serverProfile('harbour'), trustExpiresAt: new Date(Date.now() - 60_000) };
  await device.servers.saveServers([harbour, serverProfile('airport')]);
  getIt.lazySingleton(SocketBloc, () => new SocketBloc(noSocketRepository, device.store));
  const goTo = vi.spyOn(Pages, 'goTo').mockResolvedValue();
  // Ada is still found although the proof has run out, because accountsWithASession looks for a
  // saved token and not at the server's trust.
  const [ada = expect.fail()] = (await accountsWithASession(device.store)).filter(
    ({ serverId }) => serverId === 'harbour',
  );
  await meActions.switchTo(ada);
  expect(CustomerAccountScope.activeAccountId(device.store)).toBe('airport:carla');
  // The colon in the id harbour:ada is written as %3A by URLSearchParams.
  expect(goTo.mock.calls).toEqual([['/server_setup?add=1&account=harbour%3Aada']]);
});

it('ends a call, a support session and live places on their own server before another account takes over', async () => {
  LiveDebug.instance.heardFromPresence({ id: 's', status: 'active' });
  await device.store.setBoolValue('is_user_login', true);
  await device.store.setStringValue('auth_mode', 'logged_in');
  // The visit has to begin before the call and the live place, which belong to the visit that is
  // current.
  await beginVisit(device.store);
  CallFlow.begin(CallState.fromJson({ call_id: '7', status: 'answered' }) ?? expect.unreachable(), {
    incoming: false,
  });
  const places = LivePlaceKeeper.of(AccountVisit.current.value);
  // The 5 is the message's id, which the request to stop the place must name below.
  places.sent(places.begin({ scope: 'team' }, 900, 'a'), 5);
  const ada = (await accountsWithASession(device.store)).find(({ serverId }) => serverId === 'harbour');
  await switchToAccount(device.store, ada ?? expect.fail('Ada has no session.'));
  expect(server.to('/calls/7/end')[0]).toMatchObject({ host: 'airport.example' });
  expect(server.to('/chat/live-location/stop')).toMatchObject([
    { host: 'airport.example', body: { message_id: 5 } },
  ]);
  // The token is Carla's: the session is ended in the name of the account that leaves, not of the
  // one that takes over.
  expect(server.to('/debug/sessions/s/end')).toMatchObject([
    { host: 'airport.example', body: { reason: 'signed_out', session_token: 'cvses_carla_2' } },
  ]);
});

it.each([
  ['leaves', true, ['end', 'leave']],
  ['has run out of time', false, ['leave']],
])('ends an SOS only for a guest who is gone for good: one who %s', async (_why, byChoice, expected) => {
  const did: string[] = [];
  const channel = new SocketBloc(noSocketRepository, device.store);
  getIt.lazySingleton(SocketBloc, () => channel);
  vi.spyOn(channel, 'userSosEnd').mockImplementation(() => void did.push('end'));
  vi.spyOn(channel, 'leave').mockImplementation(() => void did.push('leave'));
  await endGuestVisit(device.store, { byChoice });
  expect(did).toEqual(expected);
});

it('tells a guest on a channel, with the phone in their pocket, that their time is up, and nobody who has left', async () => {
  const said: string[] = [];
  // push gives the new length, so the speaker answers true, as one that has spoken.
  speakCuesWith(async (words) => said.push(words) > 0);
  onTestFinished(() => speakCuesWith(null));
  appLifecycle.next('hidden');
  onTestFinished(() => appLifecycle.next('resumed'));
  const channel = new SocketBloc(noSocketRepository, device.store);
  getIt.lazySingleton(SocketBloc, () => channel);
  // Three visits end one after the other, and just the last meets both conditions, time up and on
  // a channel. One sentence is therefore expected, not three.
  for (const [link, byChoice] of [
    ['onTheChannel', true],
    ['notOnAChannel', false],
    ['onTheChannel', false],
  ] as const) {
    GuestVisit.began();
    // Set before the visit ends, since endGuestVisit reads the link before it leaves the channel.
    channel.channelLink.next(link);
    await endGuestVisit(device.store, { byChoice });
  }
  expect(said).toEqual([
    'Your guest visit has ended. Join again as a guest, or sign in if you have an account.',
  ]);
});

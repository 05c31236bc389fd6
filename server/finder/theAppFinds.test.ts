/*
 * Runs the app's finder and its position recorder against a practice server that is started anew
 * for each test. The hooks sign a device in and replace the browser's geolocation;
 * `server.disturb` then makes chosen requests fail. Dates and intervals stand still until a test
 * moves them, which makes the expected ages exact, while the requests themselves run in real time.
 */
import { filter, firstValueFrom, skip } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CustomerAccountScope } from '../../src/account/CustomerAccountScope.ts';
import { AppPermissions } from '../../src/account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../../src/account/rights/AppPermissionsController.ts';
import { AccountVisit } from '../../src/account/visit/AccountVisit.ts';
import { type FinderState, TeammateFinder } from '../../src/map/finder/TeammateFinder.ts';
import { OfflinePayloadQueue } from '../../src/network/OfflinePayloadQueue.ts';
import { ObservationRecorder } from '../../src/places/ObservationRecorder.ts';
import { newDeviceOn } from '../account/newDeviceOn.fixture.ts';
import { putOnTheMap } from '../map/verbs.fixture.ts';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';

let server: PracticeServer;
let device: Awaited<ReturnType<typeof newDeviceOn>>;
const opened: TeammateFinder[] = [];
/**
 * The 7 is the watch id that `clearWatch` has to be given back.
 */
const geolocation = { watchPosition: vi.fn(() => 7), clearWatch: vi.fn() };
const permissions = { query: async () => ({ state: 'granted' }) };

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  // The geolocation mocks outlive a test, so their calls are cleared here; otherwise
  // `toHaveBeenCalledOnce` would also count those of earlier tests.
  vi.clearAllMocks();
  // Port 0 lets the system pick a free port.
  server = await PracticeServer.start({ port: 0, voice: false });
  device = await newDeviceOn(server);
  await signIn('amara');
  // The stub replaces the whole navigator, so the real `locks` are carried over into it.
  vi.stubGlobal('navigator', { geolocation, permissions, locks: navigator.locks });
  // `setTimeout` stays real, so whatever waits on it still moves on without the test advancing the
  // clock.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
});
afterEach(async () => {
  // `splice(0)` empties the list as it hands the finders over, so the next test starts with none.
  for (const finder of opened.splice(0)) finder.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  await server.stop();
});

const signIn = (loginIdentifier: string) =>
  device.repository.login({
    loginIdentifier,
    password: 'clearskies',
    panelCode: 'TARNFELL',
    connectionCode: '',
  });

function open(target: number | null) {
  const finder = new TeammateFinder(device.store, target);
  opened.push(finder);
  finder.start();
  return finder;
}

/** Lets the time of one refresh pass, and gives what its answer leads to. */
function refreshed(finder: TeammateFinder): Promise<FinderState> {
  vi.advanceTimersByTime(15_000);
  // `state` hands its current value to a new subscriber at once; `skip(1)` passes over that one
  // and waits for the next.
  return firstValueFrom(finder.state.pipe(skip(1)));
}
const loaded = (finder: TeammateFinder) =>
  firstValueFrom(finder.state.pipe(filter(({ phase }) => phase !== 'loading')));

it('follows the chosen colleague through a gap in the network, until they or the finder are taken away', async () => {
  const jonas = personCalled(server.organisation, 'jonas');
  putOnTheMap(server.organisation, 'jonas', { latitude: 54, longitude: -3 });
  // Spoils one request: the first load fails, and the refresh 15 seconds later is answered.
  server.disturb('/finder/targets', { status: 500 });
  const finder = open(jonas.id);
  expect(await loaded(finder)).toMatchObject({ phase: 'unreachable', selected: null });

  const first = await refreshed(finder);
  expect(first).toMatchObject({
    phase: 'answered',
    selected: { userId: jonas.id, position: { lat: 54, ageSeconds: 15 } },
  });
  expect(first.targets.map(({ name }) => name)).not.toContain('Amara Okafor');

  // Both refreshes below are dropped. The last known place is kept and ages from 15 over 30 to 45
  // seconds.
  server.disturb('/finder/targets', { drop: true, times: 2 });
  await refreshed(finder);
  expect(await refreshed(finder)).toMatchObject({
    phase: 'unreachable',
    selected: { position: { ageSeconds: 45 } },
  });

  // Nobody is led to somebody else: his last place gets older for two minutes, and comes back with him.
  jonas.permissions.location_share = false;
  const ages: unknown[] = [];
  for (let times = 0; times < 6; times++) {
    const { selected, isLost } = await refreshed(finder);
    expect([selected?.name, isLost]).toEqual(['Jonas Lindqvist', true]);
    ages.push(selected?.position?.ageSeconds ?? null);
  }
  // The loop goes on from 45 in steps of 15. At 120 the place is still shown; the sixth refresh
  // would make it 135, and it is gone, though the name stays selected.
  expect(ages).toEqual([60, 75, 90, 105, 120, null]);
  jonas.permissions.location_share = true;
  expect(await refreshed(finder)).toMatchObject({ isLost: false, selected: { position: { lat: 54 } } });

  // The server now refuses the next refresh, which has to end the position watch and the interval
  // as well.
  personCalled(server.organisation, 'amara').permissions.location_find_teammate = false;
  expect(await refreshed(finder)).toMatchObject({ phase: 'notAllowed' });
  expect(geolocation.clearWatch).toHaveBeenCalledExactlyOnceWith(7);
  expect(vi.getTimerCount()).toBe(0);
});

it('closes down at once when the right goes', async () => {
  // Nobody has this id, so the finder reports its target as lost although other colleagues were
  // listed.
  const finder = open(9999);
  const { selected, targets, isLost } = await loaded(finder);
  expect([selected, targets.length > 0, isLost]).toEqual([null, true, true]);
  await AppPermissions.store(device.store, { location_find_teammate: false });
  AppPermissionsController.instance.changes.next(1);
  // Read straight from `value`, without a refresh in between: the change of rights alone must
  // close the finder.
  expect(finder.state.value).toMatchObject({ phase: 'notAllowed', targets: [] });
  expect(vi.getTimerCount()).toBe(0);
});

it('starts no watch when it is closed while the permission is looked up', async () => {
  // `stop` runs before the permission query can resolve. The second finder gives that query time
  // to finish, and the single watch counted below is its own.
  open(null).stop();
  await loaded(open(null));
  expect(geolocation.watchPosition).toHaveBeenCalledOnce();
});

it('keeps missed positions apart from reports and from other accounts, and hands them in by batches', async () => {
  // Looks up the account at the moment of the call, so after another sign-in it gives that
  // person's visit, while `visit` stays with Amara.
  const visitNow = () => new AccountVisit(CustomerAccountScope.accountInForce(device.store) ?? expect.fail());
  const visit = visitNow();
  const { accountId, scopeId } = visit;
  const reports = new OfflinePayloadQueue(device.store, { maxItems: 500, scopeId: () => scopeId });
  await reports.enqueue({ accountId, now: new Date(), endpointPath: '/sos', kind: 'sosEvent', payload: {} });
  const recorder = new ObservationRecorder(device.store);
  for (let step = 1; step <= 510; step++) {
    // Gives each fix a time of its own, one second after the one before.
    vi.setSystemTime(Date.now() + 1000);
    // The server refuses one of them for good.
    const latitude = step === 300 ? 99 : step / 10;
    await recorder.recordSelfFix({ accountId, latitude, longitude: 2, accuracy: 12.5, source: 'gps' });
  }
  // In a tunnel, the device knows only where it was before.
  const before = { latitude: 7, longitude: 2, accuracy: 5, at: new Date(Date.now() - 60_000) };
  await recorder.recordSelfFix({ accountId, source: 'gps', ...before });
  // The SOS report is still waiting after 511 recorded fixes, so they neither joined its queue nor
  // pushed it out.
  expect(await reports.pending(accountId, new Date())).toHaveLength(1);

  await signIn('jonas');
  expect(await recorder.flush(visitNow())).toBe(0);
  // Amara's visit hands in nothing while Jonas is signed in; the same object works again once she
  // is back.
  expect(await recorder.flush(visit)).toBe(0);
  await signIn('amara');
  server.disturb('/finder/observations', { status: 500 });
  expect(await recorder.flush(visit)).toBe(0);
  expect(await recorder.flush(visit)).toBe(500);
  expect(await recorder.flush(visit)).toBe(0);
  // One request met the error. The 500 positions then took three, as the server accepts at most
  // 200 at a time: 200 + 200 + 100. The other flushes sent none.
  expect(server.requestsTo('/finder/observations')).toHaveLength(1 + 3);
  // Latitude 51 comes from the last step, 510 / 10, so the older fix from the tunnel, at 7, has
  // not replaced it.
  expect(server.organisation.whereabouts[1]).toMatchObject({ latitude: 51, accuracyMetres: 13 });
}, 60_000);

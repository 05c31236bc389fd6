/*
 * Runs a TeamMap against a PracticeServer, with the camera and the location device replaced by
 * fixtures, and checks the pins, notices, toasts and shared positions that come out. beforeEach
 * logs in as Amara and builds a fresh map that isn't open yet; afterEach closes it and stops the
 * server. The people tests open the whole map, while most own-position tests open map.own alone.
 * server.disturb changes how the map path answers, device.moveTo feeds the watch, and faked
 * intervals let waits of 15 and 30 seconds pass at once.
 */
import { AsyncSubject, firstValueFrom, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { newDeviceOn } from '../../server/account/newDeviceOn.fixture.ts';
import { colleagueCalls } from '../../server/calls/verbs.fixture.ts';
import type { Disturbance } from '../../server/Disturbances.ts';
import { putOnTheMap } from '../../server/map/verbs.fixture.ts';
import { personCalled } from '../../server/organisation/people.ts';
import { PracticeServer } from '../../server/PracticeServer.ts';
import { MemberInTest } from '../../server/voice/MemberInTest.fixture.ts';
import { PermissionSheets } from '../account/permissions/PermissionSheets.tsx';
import { appLifecycle } from '../host/appLifecycle.ts';
import { permissionsChannel } from '../host/channels/permissionsChannel.ts';
import { fixAt } from '../host/fixAt.fixture.ts';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { OwnPlace } from '../host/OwnPlace.ts';
import { readPosition } from '../host/readPosition.ts';
import { NetworkInfo } from '../network/NetworkInfo.ts';
import type { GeoPoint } from '../places/GeoPoint.ts';
import { PlaceGazetteer } from '../places/gazetteer/PlaceGazetteer.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CameraInTest } from './CameraInTest.fixture.ts';
import { MapPoint } from './MapPoint.ts';
import { MapPositions } from './MapPositions.ts';
import { TeamMap } from './TeamMap.ts';

const path = '/map/positions';
const hut = { latitude: 54.5, longitude: -3.1 };
/**
 * One degree of latitude is about 111,195 metres, so north(80) adds roughly 0.00072 to 54.5. The
 * longitude stays, so comparing latitudes is enough to tell two such points apart.
 */
const north = (metres: number) => ({ ...hut, latitude: hut.latitude + metres / 111_195 });

let server: PracticeServer;
let store: SharedPrefsStorageService;
let map: TeamMap;
let camera: CameraInTest;
let device: LocationInTest;
/**
 * An AsyncSubject hands out its last value only on complete(), so the gazetteer keeps waiting
 * until a test completes it.
 */
let placeFile: AsyncSubject<unknown>;
let shared: GeoPoint[];
let sheets: string[];
let toasts: string[];

const names = () => map.people.value.map(({ name }) => name.split(' ')[0]);
const pointOf = (name: string) =>
  map.people.value.find((one) => one.name.startsWith(name)) ?? expect.fail(name);

/**
 * Writes the store key that puts the person on a channel; active_channel_id alone leaves the map
 * on the branch, as the first test shows.
 */
async function joinChannel() {
  await store.setStringValue('room_name', '11');
}

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  server = await PracticeServer.start({ port: 0 });
  const phone = await newDeviceOn(server);
  await phone.repository.login({
    loginIdentifier: 'amara',
    password: 'clearskies',
    panelCode: 'TARNFELL',
    connectionCode: '',
  });
  store = phone.store;
  device = new LocationInTest();
  [shared, sheets, toasts] = [[], [], []];
  // Keeps the dedupeKey where a toast has one and its text otherwise, so some tests expect a key
  // such as 'location-blocked' and another expects a sentence.
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation(
    (text, how) => void toasts.push(how?.dedupeKey ?? text),
  );
  placeFile = new AsyncSubject();
  map = new TeamMap({
    store,
    gazetteer: new PlaceGazetteer(() => firstValueFrom(placeFile)),
    shareFix: ({ latitude, longitude }) => shared.push({ latitude, longitude }),
    openSheetOf: ({ name }) => sheets.push(name),
  });
  camera = new CameraInTest();
  map.camera = camera;
});
afterEach(async () => {
  // On a map that was never opened this does nothing, as its subscription is still the empty one.
  // Tests that open only map.own therefore need the second close.
  map.close();
  map.own.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
  await server.stop();
});

describe('the people', () => {
  beforeEach(async () => {
    // Requests and promises go on in real time, so an answer can arrive while the 15-second rounds
    // stand still.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    map.open();
    await map.shown();
  });

  it('are those of the branch, of the channel when on one, and of the widest scope that is left', async () => {
    await store.setStringValue('active_channel_id', '12');
    await map.shown();
    expect(server.requestsTo(path).at(-1)?.body).not.toHaveProperty('active_channel_id');
    expect([map.scope.value, names().length, pointOf('Amara').mine]).toEqual(['branch', 8, true]);

    await joinChannel();
    await MemberInTest.join(server, 'jonas');
    await map.shown();
    expect([map.scope.value, names()]).toEqual(['channel', ['Amara', 'Jonas']]);

    const { permissions } = personCalled(server.organisation, 'amara');
    // The room is still joined, so shown() first sets the scope to 'channel' again; load() then
    // finds only the team allowed and moves there.
    Object.assign(permissions, { location_see_channel: false, location_see_branch: false });
    await map.shown();
    expect([map.scope.value, names()]).toEqual(['team', ['Amara', 'Jonas']]);
    // With no scope left, allowed.at(-1) is undefined and the scope falls back to 'branch', whose
    // list is empty.
    permissions.location_see_team = false;
    await map.shown();
    expect([map.scope.value, names()]).toEqual(['branch', []]);
  });

  it('are asked for every 15 seconds, also while an answer is late, until the map closes', async () => {
    // This answer never comes, so the second request stays open. The round at 30 seconds must
    // still bring Mei, which it couldn't if one question waited for another.
    server.disturb(path, { after: new Promise(() => {}) });
    vi.advanceTimersByTime(15_000);
    await expect.poll(() => server.requestsTo(path).length).toBe(2);
    putOnTheMap(server.organisation, 'mei', hut);
    colleagueCalls(server, 'mei', 'diego');
    vi.advanceTimersByTime(15_000);
    await vi.waitFor(() => expect(pointOf('Mei')).toMatchObject({ lat: 54.5, inCall: true }));
    const timers = vi.getTimerCount();
    map.close();
    expect(vi.getTimerCount()).toBe(timers - 1);
  });

  // Either outcome would show if the late answer counted: the dropped connection would raise a
  // notice, and the empty branch would take the eight pins away.
  it.each<[string, Disturbance]>([
    ['failure', { drop: true }],
    ['answer', { body: { data: { scopes: { branch: true }, branch: [] } } }],
  ])('stay as the newest answer has them when the %s of an older question comes late', async (_, outcome) => {
    const late = new Subject<void>();
    server.disturb(path, { ...outcome, after: firstValueFrom(late) });
    const older = map.shown();
    await expect.poll(() => server.requestsTo(path).length).toBe(2);
    await map.shown();
    late.next();
    await older;
    expect([names().length, map.serverNotice.value]).toEqual([8, null]);
  });

  it('stay through every failure, under a notice that the next answer takes away', async () => {
    // A disturbed answer, and a part of the notice that it should raise or null for none. The
    // "You're offline" row drops the connection just like the row before it; only what NetworkInfo
    // says differs.
    const cases: [Disturbance, string | null][] = [
      [{ status: 503 }, 'busy'],
      [{ status: 429 }, 'busy'],
      [{ status: 502 }, "Can't reach"],
      [{ drop: true }, "Can't reach"],
      [{ drop: true }, "You're offline"],
      [{ status: 404 }, "Can't reach"],
      [{ body: '<h1>Hotel Wi-Fi</h1>' }, "Can't reach"],
      [{ status: 403, body: 'Forbidden' }, "Can't reach"],
      [{ status: 403, body: { message: 'Forbidden' } }, "Can't reach"],
      [{ body: { data: { scopes: { branch: true }, branch: 'everybody' } } }, "Can't reach"],
      [{ code: 'customer_map_menu_off' }, null],
    ];
    const network = vi.spyOn(NetworkInfo, 'isConnected');
    for (const [disturbance, notice] of cases) {
      network.mockReturnValue(notice !== "You're offline");
      server.disturb(path, disturbance);
      await map.shown();
      const expected = [8, notice && expect.stringContaining(notice)];
      expect([names().length, map.serverNotice.value], JSON.stringify(disturbance)).toEqual(expected);
      // One request uses up the disturbance, so this second answer is a good one and has to clear
      // the notice before the next case.
      await map.shown();
      expect(map.serverNotice.value).toBeNull();
    }
    // Unlike the 403s in the table, this one carries the code not_allowed. It takes the pins away
    // and leaves no notice.
    server.disturb(path, { status: 403, body: { error: { code: 'not_allowed' } } });
    await map.shown();
    expect([names(), map.serverNotice.value]).toEqual([[], null]);
  });

  it.each([404, 405, 501])(
    'are nobody, and no trouble, on a server that knows no map (%i)',
    async (status) => {
      // The lists have to be empty here: with people on the map a 404 raises "Can't reach", as the
      // table above has it. The 503 comes first so that the null at the end is a notice taken
      // away, not one that was never set.
      map.positions.next(MapPositions.knownSince('as of 14:05', MapPositions.empty));
      server.disturb(path, { status: 503 });
      await map.shown();
      expect(map.serverNotice.value).toContain('busy');
      server.disturb(path, { status });
      await map.shown();
      expect(map.serverNotice.value).toBeNull();
    },
  );

  it('are read strictly, and a malformed one takes no SOS with it', async () => {
    // This one is kept, with its odd values replaced: 7.9 becomes 7, the text 'true' counts as
    // offline, a null status_visible as visible, and the empty strings become null.
    const odd = { user_id: 7.9, online: 'true', status_visible: null, call_kind: '', ago: '' };
    // Three of the five drop out: the latitude given as text, the bare string and the latitude of
    // 540. In the scopes, a 1 is not taken for true, so the team stays closed.
    const branch = [
      { user_id: 1, lat: '54' },
      'Mei',
      { user_id: 2, lat: 540 },
      odd,
      { user_id: 3, name: 'Kofi', sos: true },
    ];
    server.disturb(path, { body: { data: { scopes: { branch: true, team: 1 }, branch } } });
    await map.shown();
    expect(map.people.value).toMatchObject([
      { userId: 7, name: 'Member', lat: 0, online: false, statusVisible: true, callKind: null, ago: null },
      { name: 'Kofi', sos: true },
    ]);
    expect(map.positions.value.teamAllowed).toBe(false);
  });

  it('are narrowed by the search, which "everybody" follows', async () => {
    map.fitScopePeople();
    expect([camera.fitted.length, camera.zoom]).toEqual([8, 7]);
    // Now fit() reports that it could not show them all, and the camera goes to the first spot at
    // zoom 5 instead.
    camera.hasRoom = false;
    map.fitScopePeople();
    expect(camera.zoom).toBe(5);

    // Not awaited, because the people narrow at once while the places still wait for the
    // gazetteer. The text is trimmed and lowercased, so it finds Mei Chen, and a single spot gets
    // zoom 6.
    void map.search.type('  CHEN ');
    map.fitScopePeople();
    expect([names(), camera.centre, camera.zoom]).toEqual([['Mei'], MapPoint.spot(pointOf('Mei')), 6]);
    void map.search.type('nobody');
    map.fitScopePeople();
    expect(toasts).toContain('No one is on the map in this list yet.');

    void map.search.type('');
    // Of the three visits only Mei's opens a sheet: Amara is the person herself, and the truck
    // below has no user id above 0. The zoom rises from 6 to 7, but the 15 set later is kept
    // because it is closer.
    for (const name of ['Amara', 'Mei']) map.goToPerson(pointOf(name));
    const [truck] =
      MapPositions.fromJson({ branch: [{ name: 'Truck', lat: 54.5, lng: -3.1 }] })?.branch ?? [];
    map.goToPerson(truck ?? expect.fail());
    expect([sheets, camera.zoom]).toEqual([['Mei Chen'], 7]);
    camera.zoom = 15;
    map.goToPerson(pointOf('Amara'));
    expect(camera.zoom).toBe(15);
  });

  it('say since when they are known, once no answer has come for a minute', async () => {
    // Date is faked as well, so that the age of the answer grows with the advanced timers. The map
    // is opened again to put its interval on this new clock.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
    vi.setSystemTime(new Date(2026, 0, 5, 14, 5));
    map.close();
    map.open();
    await map.shown();
    const ago = pointOf('Mei').ago;
    server.disturb(path, { status: 503, times: 9 });
    // At exactly 60 seconds the answer is not yet more than a minute old. The round at 75 seconds
    // is the first to mark the people, with the time of the last good answer.
    vi.advanceTimersByTime(60_000);
    expect(pointOf('Mei').ago).toBe(ago);
    vi.advanceTimersByTime(15_000);
    expect(MapPoint.subtitle(pointOf('Mei'))).toContain('as of 14:05');
  });

  it('say so at once to whoever comes back after a sleep, and are asked for anew', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const asked = server.requestsTo(path).length;
    appLifecycle.next('paused');
    vi.setSystemTime(Date.now() + 8 * 3_600_000);
    // Coming back runs a round straight away, and that round marks the old positions before it
    // sends its question, so the next line can check without waiting.
    appLifecycle.next('resumed');
    expect(MapPoint.subtitle(pointOf('Mei'))).toContain('as of ');
    // More than once: after eight hours the session has to be renewed first.
    await expect.poll(() => server.requestsTo(path).length).toBeGreaterThan(asked);
  });
});

it('finds the places of the latest text once they are loaded, and goes there', async () => {
  map.search.open();
  // Both wait for the same file. 'nor' would find Norway, so a list with Bergen alone shows that
  // the earlier text doesn't overwrite the result of the later one.
  const typing = [map.search.type('nor'), map.search.type('berg')];
  placeFile.next([
    { n: 'Norway', k: 'country', la: 62, lo: 10 },
    { n: 'Bergen', k: 'city', la: 60.4, lo: 5.3 },
  ]);
  placeFile.complete();
  await Promise.all(typing);
  expect(map.search.places.value.map(({ n }) => n)).toEqual(['Bergen']);
  map.goToPlace(map.search.places.value[0] ?? expect.fail());
  expect(camera).toMatchObject({ centre: { latitude: 60.4, longitude: 5.3 }, zoom: 6 });
  expect([map.search.isOpen.value, map.search.text.value, map.search.places.value]).toEqual([false, '', []]);
});

describe('the own position', () => {
  // Leaves the map with a watch running and a first reading at the hut. The watch has to exist
  // before moveTo, or nobody would hear the reading.
  async function follow() {
    device.now = hut;
    await map.own.open();
    await vi.waitUntil(() => device.watches.size === 1);
    device.moveTo(hut);
  }

  it('is where the map goes at once, also while the device lies still', async () => {
    device.now = hut;
    await map.own.open();
    expect(camera.centre).toEqual(hut);
  });

  it('is followed and shared after 25 metres, once in 30 seconds, until the map closes', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    await follow();
    // Drops what follow() has shared, so that only the moves below count.
    shared.length = 0;
    // 40 is 40 metres from the hut and 80 is another 40, so both pass the 25 metres; 90 is only 10
    // past 80 and doesn't. That is why north(80) goes out after 30 seconds, and not the last
    // reading.
    for (const metres of [40, 80, 90]) device.moveTo(north(metres));
    expect([shared, camera.centre, camera.zoom]).toEqual([[], hut, 5]);
    vi.advanceTimersByTime(30_000);
    expect([shared, camera.centre]).toEqual([[north(80)], north(80)]);
    // At an accuracy of 5000 metres, a reading 4400 metres away doesn't prove a move, so it is
    // neither shared nor followed.
    device.moveTo({ ...north(4400), accuracy: 5000 });
    vi.advanceTimersByTime(30_000);
    expect([shared, camera.centre]).toEqual([[north(80)], north(80)]);
    map.own.close();
    expect(device.watches.size).toBe(0);
  });

  it('stays where they lie, for the channel too, while masts answer between the satellites', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
    await follow();
    // Two minutes in which readings 700 metres off, accurate to 800, alternate with the hut. None
    // of them may end up in the fix or in what is shared.
    for (let round = 0; round < 12; round++) {
      vi.advanceTimersByTime(5000);
      device.moveTo({ ...north(700), accuracy: 800 });
      vi.advanceTimersByTime(5000);
      device.moveTo(hut);
    }
    vi.advanceTimersByTime(30_000);
    const isThere = (place: GeoPoint) => place.latitude === hut.latitude;
    expect([map.own.fix.value, shared.every(isThere)]).toMatchObject([hut, true]);
  });

  it('leaves the map to whoever looks elsewhere on it, until they have let go for half a minute', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
    await follow();
    device.moveTo(north(100));
    vi.advanceTimersByTime(29_000);
    // The touch comes one second before the position is due. The fix still moves on to north(100),
    // but the camera stays at the hut; it follows again at the next turn, 31 seconds after the
    // touch.
    camera.touchedAt = Date.now();
    vi.advanceTimersByTime(1000);
    expect([map.own.fix.value, camera.centre]).toMatchObject([north(100), hut]);
    device.moveTo(north(200));
    vi.advanceTimersByTime(30_000);
    expect(camera.centre).toEqual(north(200));

    // Going to a person holds the map just as a touch does, and goToCurrentLocation() ends that
    // hold at once.
    map.goToPerson(MapPoint.fromJson({ lat: 60.4, mine: true }) ?? expect.fail());
    device.moveTo(north(900));
    vi.advanceTimersByTime(29_000);
    expect(camera.centre.latitude).toBe(60.4);
    await map.own.goToCurrentLocation();
    expect(camera.centre).toEqual(north(900));

    // The device's clock was ahead until now.
    vi.setSystemTime(Date.now() - 86_400_000);
    // Times noted earlier now lie a day ahead, and must not keep the map from following for that
    // day.
    device.moveTo(north(1000));
    vi.advanceTimersByTime(30_000);
    expect(camera.centre).toEqual(north(1000));
  });

  it('can still be read by others, an SOS among them, while the device lies still under the watch', async () => {
    await follow();
    // A new reading gets no answer from the device now, so the position has to come from the
    // watch's last fix. Once own.close() has ended the watch, the same call runs out with
    // 'notFound'.
    device.now = 'searching';
    expect((await readPosition({ accuracy: 'high', timeout: 900 })).fix).toMatchObject(hut);
    await map.own.goToCurrentLocation();
    expect([camera.zoom, toasts]).toEqual([16, []]);
    map.own.close();
    expect((await readPosition({ accuracy: 'high', timeout: 60 })).why).toBe('notFound');
  });

  it('asks nothing more of somebody who left while it was being explained', async () => {
    device.permission = 'prompt';
    // Closes first and agrees afterwards, so open() goes on with a yes after the map has gone. It
    // must then neither ask the device nor start a watch.
    vi.spyOn(PermissionSheets, 'explain').mockImplementation(async () => {
      map.own.close();
      return true;
    });
    await map.own.open();
    expect([device.questions, device.watches.size]).toEqual([0, 0]);
  });

  it('comes as soon as the device finds it, and until then is shown from before, to this person alone', async () => {
    device.before = north(500);
    await map.own.open();
    expect([camera.centre, shared, toasts]).toEqual([north(500), [], []]);
    await vi.waitUntil(() => device.watches.size === 1);
    device.moveTo(hut);
    expect([camera.centre, shared]).toEqual([hut, [hut]]);
  });

  it('is told to nobody else where only a mast answers, minutes after it was found, until it is found again', async () => {
    // The hut was found eight minutes ago, and the mast reading is 900 metres off with an accuracy
    // of 2000. The camera keeps the hut but nothing is shared. north(9) goes out even though it is
    // less than 25 metres from the old place.
    OwnPlace.after(fixAt({ ...hut, at: new Date(Date.now() - 8 * 60_000) }));
    device.now = { ...north(900), accuracy: 2000 };
    await map.own.open();
    await vi.waitUntil(() => device.watches.size === 1);
    device.moveTo(device.now);
    expect([camera.centre, shared]).toMatchObject([hut, []]);
    device.moveTo(north(9));
    expect(shared).toEqual([north(9)]);
  });

  it('is asked for again by whoever said "Not now" and then wants to go there', async () => {
    device.permission = 'prompt';
    device.now = hut;
    const explain = vi.spyOn(PermissionSheets, 'explain').mockResolvedValue(false);
    await map.own.open();
    explain.mockResolvedValue(true);
    // Awaited only later, as it can't finish before personAnswers() settles the device's question.
    const going = map.own.goToCurrentLocation();
    await vi.waitUntil(() => device.questions === 1);
    device.personAnswers('granted');
    await going;
    await vi.waitUntil(() => device.watches.size === 1);
    expect([camera.centre, camera.zoom, toasts]).toEqual([hut, 16, []]);
  });

  it('is followed again once the person has allowed what they had withdrawn', async () => {
    await follow();
    device.permission = 'denied';
    device.permission = 'granted';
    await map.own.goToCurrentLocation();
    await vi.waitUntil(() => device.watches.size === 1);
    device.moveTo(north(500));
    expect(camera.centre).toEqual(north(500));
  });

  it('is followed from the next look at the app or the map, once they allow what they had refused', async () => {
    device.permission = 'denied';
    vi.spyOn(PermissionSheets, 'explain').mockResolvedValue(true);
    vi.spyOn(PermissionSheets, 'openSettingsGuidance').mockResolvedValue(false);
    await map.own.open();
    device.permission = 'granted';
    // Returning to the app is one cue to look at the permission again, and mapIsShown further down
    // is the other. As it is already granted by then, the device is never asked.
    appLifecycle.next('hidden');
    appLifecycle.next('resumed');
    await expect.poll(() => device.watches.size).toBe(1);
    device.moveTo(hut);
    expect([camera.centre, shared]).toEqual([hut, [hut]]);

    device.permission = 'denied';
    device.permission = 'granted';
    map.own.mapIsShown.next();
    await expect.poll(() => device.watches.size).toBe(1);
    expect(device.questions).toBe(0);
  });

  it('is followed from the first time that they come to the map and the organisation allows it', async () => {
    device.now = hut;
    const config = store.getStringValue('customer_bootstrap_config') ?? expect.fail();
    // Without this entry the position isn't followed. Once it is back, the next shown() starts the
    // watch through mapIsShown, with no second open().
    await store.removeKey('customer_bootstrap_config');
    map.open();
    await map.shown();
    expect(device.watches.size).toBe(0);
    await store.setStringValue('customer_bootstrap_config', config);
    await map.shown();
    await expect.poll(() => device.watches.size).toBe(1);
  });

  it('says why it is missing', async () => {
    const isOn = vi.spyOn(permissionsChannel, 'isLocationOn').mockResolvedValue(false);
    await map.own.open();
    isOn.mockRestore();
    device.permission = 'denied';
    await map.own.goToCurrentLocation();
    // splice(0) returns the toasts and empties the list, so the last expectation sees only the
    // policy toast, which appears once although two calls run together.
    expect(toasts.splice(0)).toEqual(['location-switched-off', 'location-blocked']);

    device.permission = 'prompt';
    await store.removeKey('customer_bootstrap_config');
    void map.own.open();
    await map.own.goToCurrentLocation();
    expect([toasts, device.questions, shared]).toEqual([['location-closed-by-policy'], 0, []]);
  });
});

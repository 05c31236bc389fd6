/*
 * Plays calls for help against a device, a service and a clock that the test controls, and checks
 * which places go out and whether the person is shown that nobody hears of them. Each test goes
 * through onTheChannel, which starts SosPlace and empties the record of what was sent; beforeEach
 * makes a new device for it. Places come from that device or are put straight into OwnPlace, and
 * time moves on by `pass`, in seconds. Latitudes tell the places apart: a thousandth of a degree
 * is about 111 metres.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { ago } from '../../host/ago.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { OwnPlace } from '../../host/OwnPlace.ts';
import '../../ui/texts/homeTexts.ts';
import { silence } from '../session/SessionInTest.fixture.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import { onAChannelWithSos } from './SosInTest.fixture.ts';

const pass = timeInTest();
microphoneInTest();

const config = serverConfig({ feature_flags: { map: true, location_sharing: true, sos: true } });
const here = { latitude: 47, longitude: 11.25 };
/** From a mast, 4.4 km from there. */
const rough = { latitude: 47.04, longitude: 11.25, accuracy: 5000 };

let device: LocationInTest;
beforeEach(() => {
  device = new LocationInTest();
});

async function onTheChannel() {
  const all = await onAChannelWithSos(pass);
  await all.store.setStringValue('customer_bootstrap_config', JSON.stringify(config));
  all.session.sosPlace.start();
  // What was sent while joining doesn't count: the lists and indexes in the tests begin here.
  all.service.sent.length = 0;
  // Stands in for the `told` of the fixture, which is spread before it. A message without a
  // location gives undefined and doesn't throw.
  const told = () => all.service.all('send-my-location').map(({ location }) => Object(location).latitude);
  return { ...all, told, place: all.events.ownSosPlace };
}

// The first of these tests: the calls of others go on, and would find the device for this one.
it('finds whoever allows their location only during the call, once they are back in the app', async () => {
  const { sos, told } = await onTheChannel();
  device.permission = 'denied';
  await sos.sosStart();
  await pass(10);
  device.permission = 'granted';
  appLifecycle.next('hidden');
  // Coming back begins a new search of two minutes, and each reading looks anew whether it may.
  // Without it the permission given meanwhile would go unnoticed.
  appLifecycle.next('resumed');
  await pass();
  device.moveTo(here);
  await pass();
  expect([told(), device.questions]).toEqual([[47], 0]);
});

it('finds whoever calls for help with the phone in their pocket', async () => {
  const { sos, told } = await onTheChannel();
  device.now = rough;
  await sos.sosStart();
  await pass(10);
  appLifecycle.next('paused');
  // The search was asked for with alsoInAPocket, so it must hear of this move while the app is
  // paused.
  device.moveTo(here);
  await pass(10);
  appLifecycle.next('resumed');
  expect(told()).toEqual([47.04, 47]);
});

const refuses = () => ({ ok: false, error: 'location_not_allowed' });
interface Circumstances {
  may?: boolean;
  flags?: object;
  telemetry?: object;
  answer?: () => unknown;
  status?: PermissionStatus;
}
it.each<[string, Circumstances, heard: number[], isUntold: boolean]>([
  ['their account may not share it', { may: false }, [], true],
  ['the organisation has no map', { flags: { map: false } }, [], true],
  ['the organisation shares no places', { flags: { location_sharing: false } }, [], true],
  ['the organisation records none', { telemetry: { enabled: false } }, [], true],
  ['the service refuses it', { answer: refuses }, [47.04, 47], true],
  ['the service acknowledges none', { answer: () => silence }, [47.04, 47], false],
  ['the phone lets the app know it only roughly', { status: 'limited' }, [47.04, 47], false],
])(
  'shows whoever calls where they are where %s, and knows whether others hear of it',
  async (_, now, heard, isUntold) => {
    const { may = true, flags, telemetry, answer, status = 'granted' } = now;
    const { sos, store, service, told, place } = await onTheChannel();
    const feature_flags = { ...config.feature_flags, webrtc_ptt: true, ...flags };
    await store.setStringValue('active_server_id', 'harbour');
    await store.setStringValue('customer_bootstrap_config_cached_at', new Date().toISOString());
    const ours = JSON.stringify(serverConfig({ feature_flags }, telemetry));
    await store.setStringValue('customer_bootstrap_config', ours);
    await AppPermissions.store(store, { location_share: may });
    vi.spyOn(PlatformPermissions, 'status').mockResolvedValue(status);
    if (answer) service.answers['send-my-location'] = answer;
    device.now = rough;
    await sos.sosStart();
    await pass(1);
    // One second in, a silent service has said nothing. The place then keeps the isUntold of the
    // one before, false at first, so silence isn't taken for a refusal.
    expect(place.value).toMatchObject({ latitude: 47.04, isUntold });
    device.moveTo({ ...here, accuracy: 5 });
    await pass(10);
    expect([told(), place.value]).toEqual([heard, expect.objectContaining({ latitude: 47, isUntold })]);
    // Whatever else may be told, whoever comes now hears of the call with the newest place.
    service.tell('new-participant-joined', { socket_id: 'eve', name: 'Eve' });
    await pass(4);
    // The first start is the call itself, the second is the one for Eve. Only the account's own
    // permission keeps the place out of it: without a map, or where the service refuses places, it
    // is carried all the same.
    expect(service.all('ptt-start-sos')[1]?.location).toEqual(may ? here : undefined);
  },
);

it('sends no place with the call that is older than ten minutes, and tells an old one by itself', async () => {
  const { sos, store, service, session, told, place } = await onTheChannel();
  const carried = () => service.all('ptt-start-sos').map(({ location }) => Object(location).latitude);
  const comesBackAfter = async (minutes: number) => {
    await pass(60 * minutes);
    service.sent.length = 0;
    service.breakConnection();
    await pass(5);
    return [carried()[0], told()[0]];
  };
  const foundAt = (minutes: number) => fixAt({ ...here, at: new Date(Date.now() - minutes * 60_000) });
  OwnPlace.after(foundAt(30));
  await sos.sosStart();
  // Thirty minutes is past the ten that a call may carry, so it goes out without a place, and the
  // place follows in messages of its own.
  expect([carried(), told()]).toEqual([[undefined], [47, 47]]);
  await sos.sosEnd();
  OwnPlace.now.next(foundAt(9));
  await sos.sosStart();
  expect(carried()).toEqual([undefined, 47]);

  // Nine minutes and two make eleven: what went with the call before is now too old for this one.
  expect(await comesBackAfter(2)).toEqual([undefined, 47]);
  // Whoever lies still is found there again.
  OwnPlace.after(fixAt({ ...here, latitude: 47.0001 }));
  // 47.0001 is 11 metres off, less than the step of 25, so it isn't told anew: the place last told
  // keeps its latitude, 47, and takes the new time. Eight minutes later it is still young enough
  // for the call, and what is told after that is the place shown, 47.0001.
  expect(await comesBackAfter(8)).toEqual([47, 47.0001]);
  // Where they may no longer tell it, nobody is led back to where they were.
  await AppPermissions.store(store, { location_share: false });
  OwnPlace.after(fixAt({ ...here, latitude: 47.01 }));
  await pass(10);
  // The shown place is found again, but the one last told is 1.1 km away and must not take the new
  // time. Otherwise the next call would carry it as if they were still there.
  OwnPlace.after(fixAt({ ...here, latitude: 47.01 }));
  expect(place.value).toMatchObject({ latitude: 47.01, isUntold: true });
  expect(await comesBackAfter(3)).toEqual([undefined, undefined]);
  expect(session.line.lastPosition).toMatchObject({ latitude: 47.0001 });
});

it('tells an old place after each call that leaves it out, for the service may repeat the first one', async () => {
  const { sos, store, service, told, place } = await onTheChannel();
  const aTalkEnds = async () => {
    service.sent.length = 0;
    service.tell('user-released-ptt-button', { room: 'harbour', socket_id: 'ada', name: 'Ada' });
    await pass(1);
    return service.sent.map(([event]) => event);
  };
  OwnPlace.after(fixAt({ ...here, latitude: 47.04, accuracyMetres: 5000 }));
  await sos.sosStart();
  OwnPlace.after(fixAt(here));
  await pass(10);
  // The place is seconds old and goes with the call, so no message of its own follows.
  expect(await aTalkEnds()).toEqual(['ptt-start-sos']);

  await pass(60 * 11);
  // Eleven minutes later the call leaves the place out, and it has to follow by itself.
  expect([await aTalkEnds(), told()]).toEqual([['ptt-start-sos', 'send-my-location'], [47]]);
  // Whoever comes from now on hears of no place.
  await AppPermissions.store(store, { location_share: false });
  expect(place.value?.isUntold).toBe(false);
  // Losing the permission changes nothing that is shown until the place is next to be told. Then
  // none goes out, and isUntold turns true.
  expect([await aTalkEnds(), place.value?.isUntold]).toEqual([['ptt-start-sos'], true]);
});

it('takes no refusal on the way to a channel for one, and tells the place again once they are there', async () => {
  const { sos, service, session, told, place } = await onTheChannel();
  const { 'ptt-join-request': letsIn } = service.answers;
  let mayTell = false;
  // `mayTell` is read at each message, so the refusal can be lifted further down. Together with
  // rejoin_required it must not count as one: isUntold stays false.
  service.answers['send-my-location'] = () => ({ ok: mayTell, rejoin_required: true });
  service.answers['ptt-join-request'] = () => silence;
  OwnPlace.after(fixAt({ ...here, at: new Date(Date.now() - 30 * 60_000) }));
  session.joining.closeSocketForSwitch({ isTheirWish: false });
  await session.connection.connect();
  // The join gets no answer, which keeps them on the way. Neither it nor the call is awaited, or
  // the test could wait for good.
  void session.joining.joinRoom('harbour', 'Kim');
  void sos.sosStart();
  await pass(1);
  expect([told(), place.value?.isUntold]).toEqual([[47], false]);

  mayTell = true;
  // The usual answer, put aside above, is run by hand and lets them in.
  letsIn?.({ room: 'harbour' });
  await pass(1);
  expect([told(), place.value?.isUntold]).toEqual([[47, 47], false]);
});

it('tells a rough place at once, and each that is clearly better, until one is exact', async () => {
  const { sos, told, place } = await onTheChannel();
  device.now = rough;
  await sos.sosStart();
  await pass();
  expect([told(), place.value?.accuracyMetres]).toEqual([[47.04], 5000]);

  device.moveTo({ ...rough, latitude: 47.05, accuracy: 3000 });
  device.moveTo({ ...rough, latitude: 47.01, accuracy: 800 });
  // Three places come within one step of ten seconds. Only the last of them is told, and as it is
  // exact, it ends the search.
  device.moveTo({ ...here, accuracy: 5 });
  await pass(10);
  expect([told(), place.value?.accuracyMetres]).toEqual([[47.04, 47], 5]);
  expect(device.watches.size).toBe(0);
});

it('searches for two minutes, then 20 seconds in every five, and ends with the call', async () => {
  const { sos } = await onTheChannel();
  device.now = rough;
  await sos.sosStart();
  const searches: boolean[] = [];
  // Added up, these are 119, 121, 299, 304, 321, 599 and 604 seconds after the start. The first
  // search ends at 120, the next runs from 300 to 320, and another begins at 600. The place stays
  // rough, so nothing but time ends them.
  for (const seconds of [119, 2, 178, 5, 17, 278, 5]) {
    await pass(seconds);
    searches.push(device.watches.size > 0);
  }
  expect(searches).toEqual([true, false, false, true, false, false, true]);
  await sos.sosEnd();
  expect(device.watches.size).toBe(0);
});

it.each([
  ['an exact place of the last minute', { at: -15, accuracyMetres: 9 }, [47]],
  ['an older one', { at: -90, accuracyMetres: 9 }, [47]],
  ['another rough one', { at: -15, accuracyMetres: 4000 }, [47]],
])('sets out from %s, and hears of what others find', async (_, { at, accuracyMetres }, first) => {
  const { sos, told } = await onTheChannel();
  OwnPlace.after(fixAt({ ...here, accuracyMetres, at: new Date(Date.now() + at * 1000) }));
  device.now = rough;
  await sos.sosStart();
  await pass(11);
  expect(told()).toEqual(first);
  // Good to 4500 metres, this is worse than each of the three places they may have set out from,
  // so it isn't told.
  OwnPlace.after(fixAt({ ...rough, latitude: 47.07, accuracyMetres: 4500 }));
  await pass(11);
  expect(told()).toEqual(first);
  // 111 metres on, well over the step of 25, and better than what is known: it counts although
  // this device didn't find it.
  OwnPlace.after(fixAt({ ...here, latitude: 47.001, accuracyMetres: 6 }));
  await pass(11);
  expect(told()).toEqual([...first, 47.001]);
});

it('follows whoever is driven away where only masts are in reach', async () => {
  const { sos, told } = await onTheChannel();
  device.now = { ...here, accuracy: 5 };
  await sos.sosStart();
  await pass(301);
  // 4.4 km away but only good to 5 km, so they may not have moved at all, and nothing is told.
  device.moveTo(rough);
  await pass(11);
  // Now it is 33 km, far more than the 5 km of doubt: they must have moved, and even a rough place
  // is told.
  device.moveTo({ ...rough, latitude: 47.3 });
  await pass(11);
  expect(told()).toEqual([47, 47.3]);
});

it('knows that somebody who lies still was found there again, and tells nobody anew', async () => {
  const { sos, told, place } = await onTheChannel();
  device.now = { ...here, accuracy: 5 };
  await sos.sosStart();
  await pass(301);
  device.moveTo({ ...here, latitude: 47.0001, accuracy: 8 });
  await pass(11);
  // Neither exact nor better than the 8 metres shown, so it must not replace them.
  device.moveTo({ ...here, latitude: 47.0001, accuracy: 800 });
  expect([told(), place.value]).toEqual([[47], expect.objectContaining({ accuracyMetres: 8 })]);
  // Found again 11 seconds ago. The time of the first find would be over 300 seconds back.
  expect(ago(place.value?.at ?? 0)).toBeLessThan(15_000);
});

it('follows whoever walks on once their place was exact, also when the clock is set back', async () => {
  const { sos, told } = await onTheChannel();
  device.now = { ...here, accuracy: 5 };
  await sos.sosStart();
  await pass();
  device.moveTo(device.now);
  await pass(301);
  // The search that began at 300 seconds is still on. This is about 445 metres away, so it is
  // told, and being exact it closes the search.
  device.moveTo({ latitude: 47.004, longitude: 11.25, accuracy: 8 });
  await pass(11);
  expect([told(), device.watches.size]).toEqual([[47, 47.004], 0]);

  // From here on, new places bear a time a day before the one already known. They must still count
  // as newer.
  vi.setSystemTime(Date.now() - 24 * 3_600_000);
  // This leads to 612 seconds after the start, inside the search that runs from 600 to 620.
  await pass(300);
  device.moveTo({ latitude: 47.008, longitude: 11.25, accuracy: 8 });
  await pass(11);
  expect(told()).toEqual([47, 47.004, 47.008]);
});

it('tells the place again to whoever comes, however well it is known', async () => {
  const { sos, service, told } = await onTheChannel();
  device.now = { ...here, accuracy: 50 };
  await sos.sosStart();
  await pass(10);
  // Nobody has moved, so the second 47 comes from Eve's joining alone.
  service.tell('new-participant-joined', { socket_id: 'eve', name: 'Eve' });
  await pass(4);
  expect(told()).toEqual([47, 47]);
});

it('tells what was found while the line was broken, and hears then that nobody gets it', async () => {
  const { sos, service, told, place } = await onTheChannel();
  device.now = rough;
  await sos.sosStart();
  await pass(10);
  service.refuses = () => new Error('no network');
  service.breakConnection();
  await pass();
  device.moveTo({ ...here, accuracy: 50 });
  await pass(5);
  // The new place has found no line to go out on. Without an answer, isUntold keeps what held for
  // the rough one.
  expect([told(), place.value?.isUntold]).toEqual([[47.04], false]);
  service.refuses = () => undefined;
  service.answers['send-my-location'] = refuses;
  await pass(60);
  expect([told(), place.value?.isUntold]).toEqual([[47.04, 47], true]);
});

it('goes on telling after something went wrong', async () => {
  const { sos, told, place } = await onTheChannel();
  // Fails a single time. The place isn't sent and counts as untold, but the subscription must live
  // on for the next one.
  vi.spyOn(PlatformPermissions, 'status').mockRejectedValueOnce(new Error('the phone is busy'));
  device.now = rough;
  await sos.sosStart();
  await pass(10);
  expect([told(), place.value?.isUntold]).toEqual([[], true]);
  device.moveTo(here);
  await pass();
  expect([told(), place.value?.isUntold]).toEqual([[47], false]);
});

it('looks for whoever calls before anybody has answered, and asks again with the place', async () => {
  const { sos, service } = await onTheChannel();
  service.answers['ptt-start-sos'] = () => silence;
  device.now = here;
  // Not awaited, since the service never answers the start.
  void sos.sosStart();
  await pass(6);
  // The first request goes out before the device has found anything. The repeated one carries what
  // was found since.
  const [first, second] = service.all('ptt-start-sos').map(({ location }) => location);
  expect([first, second]).toEqual([undefined, here]);
});

it('is told by an organisation whose policy is as old as a long holiday', async () => {
  const { sos, store, told } = await onTheChannel();
  await store.setStringValue('active_server_id', 'harbour');
  await store.setStringValue(
    'customer_bootstrap_config_cached_at',
    new Date(Date.now() - 15 * 86_400_000).toISOString(),
  );
  device.now = here;
  await sos.sosStart();
  await pass();
  expect(told()).toEqual([47]);
});

it('keeps to where they were found exactly, and to a rough place only if the exact one is old', async () => {
  const { sos, told } = await onTheChannel();
  const walked = { latitude: 47.006, longitude: 11.25, accuracy: 800 };
  OwnPlace.after(fixAt({ ...here, at: new Date(Date.now() - 3 * 60_000) }));
  // 667 metres away and good to 800, so it doesn't contradict the exact place of three minutes
  // ago, which stays.
  device.now = walked;
  await sos.sosStart();
  await pass(20);
  expect(told()).toEqual([47]);
  await sos.sosEnd();

  OwnPlace.now.next(fixAt({ ...here, at: new Date(Date.now() - 180 * 60_000) }));
  await sos.sosStart();
  await pass(20);
  // The first 47 belongs to the earlier call. The place of three hours ago is told twice, as an
  // old one is, and then gives way to the rough one.
  expect(told()).toEqual([47, 47, 47, 47.006]);
});

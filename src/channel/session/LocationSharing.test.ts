/*
 * Puts a session on a channel, hands it positions and newcomers, and checks what the service
 * received as 'send-my-location', what is kept in line.lastPosition, and which notices the person
 * read. The device's permission and readPosition are mocked, so that each test decides what may be
 * shared and where the person is. The caller can't await a sending, so time has to pass before a
 * result is looked at.
 */
import { expect, it, vi } from 'vitest';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import type * as reading from '../../host/readPosition.ts';
import { readPosition } from '../../host/readPosition.ts';
import { timeInTest } from './timeInTest.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { sessionOnAChannel } from './SessionInTest.fixture.ts';

const pass = timeInTest();
const bergen = { latitude: 60.39, longitude: 5.32 };
const fix = fixAt(bergen);

vi.mock('../../host/readPosition.ts');

const config = serverConfig({ feature_flags: { map: true, location_sharing: true } });

/**
 * LocationSharing asks for the permission before each decision, so the mocked answer holds for the
 * whole test. What was sent is returned as a function, because it has to be read at the moment of
 * the check.
 */
async function onTheChannel(permission: 'granted' | 'denied' = 'granted') {
  vi.spyOn(PlatformPermissions, 'status').mockResolvedValue(permission);
  const all = await sessionOnAChannel();
  const { store, service, session, events } = all;
  await store.setStringValue('customer_bootstrap_config', JSON.stringify(config));
  vi.mocked(readPosition).mockClear().mockResolvedValue({ fix });
  const told: string[] = [];
  events.guardrailNotice.subscribe(({ text }) => told.push(text));
  return { ...all, told, sent: () => service.all('send-my-location'), location: session.stay.location };
}

it('tells the channel where the person is, but not more often than it may', async () => {
  const { location, sent } = await onTheChannel();
  location.sendLocation(fix);
  await pass(5);
  location.sendLocation(fix);
  await pass();
  expect(sent()).toEqual([{ room: 'harbour', name: 'Kim', location: { ...bergen, source: 'geolocation' } }]);
  // Five seconds after the first one, the pace still held the position back. After 30 more, the
  // interval is over.
  await pass(30);
  location.sendLocation(fix);
  await pass();
  expect(sent()).toHaveLength(2);
});

it('keeps the position for a call for help where the device lets nothing else out, and says so once asked', async () => {
  const { location, sent, session, told } = await onTheChannel('denied');
  // Here the decision comes before the device is asked for a position, and a refusal ends it
  // silently.
  await location.sharePositionIfEverythingAllows();
  expect([told, session.line.lastPosition]).toEqual([[], null]);
  expect(readPosition).not.toHaveBeenCalled();
  // This way the position is stored before the decision, so a refusal leaves it in lastPosition
  // and is told as a notice.
  location.sendLocation(fix);
  await pass();
  expect(sent()).toEqual([]);
  expect(session.line.lastPosition).toEqual(fix);
  expect(told).toEqual(['Location sharing is disabled by Customer policy or device permission.']);
});

it('shares nothing at all when the account may not', async () => {
  const { location, sent, session, store } = await onTheChannel();
  // This right is checked before anything is stored, so unlike a denied device permission it
  // leaves lastPosition null.
  await store.setStringValue('app_permissions', '{"location_share":false}');
  location.sendLocation(fix);
  await location.sharePositionIfEverythingAllows();
  await pass();
  expect([sent(), session.line.lastPosition]).toEqual([[], null]);
});

it('leaves the pin where the person calls for help from another device', async () => {
  const { location, sent, service, session } = await onTheChannel();
  const computer = { room: 'harbour', name: 'Kim', socket_id: 'computer', request_id: 'sos-9' };
  service.tell('new-participant-joined', computer);
  service.tell('ptt-start-sos', computer);
  // The position is stored, but send stops at isMyPlaceElsewhere, before the decision and before a
  // sending is recorded. So the pace has nothing to count when the SOS ends, and the next position
  // goes out at once.
  location.sendLocation(fix);
  await pass(4);
  expect([sent(), session.line.lastPosition]).toEqual([[], fix]);
  // Their line breaks, and the others still look for them.
  service.tell('peer-disconnected', computer);
  location.sendLocation(fix);
  await pass();
  expect(sent()).toEqual([]);
  service.tell('ptt-end-sos', computer);
  location.sendLocation(fix);
  await pass();
  expect(sent()).toHaveLength(1);
});

it('leaves it there too where the service takes this device for the one that has lost its line', async () => {
  const { location, sent, service, session } = await onTheChannel();
  const taken = { room: 'harbour', name: 'Kim', socket_id: session.line.socketId, request_id: 'sos-9' };
  service.tell('ptt-start-sos', taken);
  location.sendLocation(fix);
  await pass();
  expect(sent()).toEqual([]);
  service.tell('ptt-end-sos', taken);
  location.sendLocation(fix);
  await pass();
  expect(sent()).toHaveLength(1);
});

it('greets newcomers with the position, as exactly as the connection bears', async () => {
  const { service, sent, session } = await onTheChannel();
  const quality = vi.spyOn(session.guardrails, 'quality', 'get').mockReturnValue('online');
  service.tell('new-participant-joined', { socket_id: 'ada', name: 'Ada' });
  await pass(4);
  expect(sent()).toHaveLength(1);
  quality.mockReturnValue('lowConnectivity');
  service.tell('new-participant-joined', { socket_id: 'ben', name: 'Ben' });
  await pass(4);
  // The second position may fall under the pace, so the accuracy asked of the device is compared
  // and not the number of messages.
  expect(vi.mocked(readPosition).mock.calls).toEqual([[{ accuracy: 'medium' }], [{ accuracy: 'low' }]]);
});

it('tells newcomers where the person was found exactly, also while only masts answer', async () => {
  const { service, sent } = await onTheChannel();
  const { readPosition: read } = await vi.importActual<typeof reading>('../../host/readPosition.ts');
  vi.mocked(readPosition).mockImplementation(read);
  const device = Object.assign(new LocationInTest(), { now: bergen });
  for (const newcomer of ['ada', 'ben', 'eve']) {
    service.tell('new-participant-joined', { socket_id: newcomer, name: newcomer });
    await pass(600);
    // From the second newcomer on, the device only offers a place that is vague by 5000 metres,
    // which must not replace the exact one.
    device.now = { latitude: 60.43, longitude: 5.32, accuracy: 5000 };
  }
  expect(sent().map(({ location }) => location)).toEqual(Array(3).fill({ ...bergen, source: 'geolocation' }));
});

it('shows nobody where a person is who has left while the device was looked for', async () => {
  const { location, session, sent } = await onTheChannel();
  // Leaving falls between the request to the device and its answer. The fix still comes, but
  // isWanted is false by then and nothing is sent.
  vi.mocked(readPosition).mockImplementation(async () => {
    session.joining.leaveChannel();
    return { fix };
  });
  await location.sharePositionIfEverythingAllows();
  await pass();
  expect(sent()).toEqual([]);
});

it('knows where each member was last, until this person leaves', async () => {
  const { service, session, events } = await onTheChannel();
  const seen: string[] = [];
  events.locations.subscribe((all) =>
    seen.push(all.map(({ name, location }) => `${name} ${location.latitude}`).join()),
  );
  const at = (socket_id: string, latitude: number) =>
    service.tell('user-location', { socket_id, name: socket_id, location: { latitude, longitude: 5 } });
  at('ada', 60);
  at('ben', 61);
  at('ada', 62);
  // A location that can't be read brings no event, which is why there is no entry for it below.
  service.tell('user-location', { socket_id: 'eve', location: 'somewhere' });
  session.joining.leaveChannel();
  // Ada's second position takes the place of the first, so Ada stays ahead of Ben. Leaving empties
  // the list, which gives the last, empty entry.
  expect(seen).toEqual(['ada 60', 'ada 60,ben 61', 'ada 62,ben 61', '']);
});

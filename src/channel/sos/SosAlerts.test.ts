/*
 * Plays the service's messages to a device on a channel and checks what others' calls for help do
 * to the list of alerts, the shown floor, the microphone and the known places. Each test starts
 * from onAChannelWithSos, sends events with service.tell and reads the outcome straight after,
 * without waiting. Where the connection breaks, the answer to ptt-join-request is set beforehand,
 * because the device joins again by itself while time passes. That answer decides who counts as
 * present, and so which alerts outlive the break.
 */
import { expect, it } from 'vitest';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import { ada, ben, onAChannelWithSos } from './SosInTest.fixture.ts';

const pass = timeInTest();
microphoneInTest();

it('silences whoever speaks for the calls of others, and follows them to their end', async () => {
  const { service, session, events, alerts, isOpen } = await onAChannelWithSos(pass);
  // Starts go in as positive lengths and ends as negative ones, so one array shows the order of
  // both.
  const lists: number[] = [];
  events.sosStarted.subscribe((calls) => lists.push(calls.length));
  events.sosEnded.subscribe((calls) => lists.push(-calls.length));
  void session.stay.floor.push('', '');
  await pass();
  expect(isOpen()).toBe(true);
  service.tell('ptt-start-sos', { ...ada, socket_id: 'before the service was started anew' });
  // The same caller and request id over another socket: this alert replaces the one before, so Ada
  // is listed once. The repeat below is already known over this connection and raises no event.
  service.tell('ptt-start-sos', ada);
  service.tell('ptt-start-sos', ada);
  expect([isOpen(), alerts()]).toEqual([false, ['Ada']]);
  const floor = () => session.stay.state.currentFloorState;
  const hers = { status: 'busy', name: 'Ada', holderSocketId: 'ada', reasonCode: 'sos_priority_active' };
  expect(floor()).toMatchObject(hers);
  service.tell('ptt-start-sos', ben);
  service.tell('ptt-end-sos', ben);
  // Ben's later call had taken over the shown floor. His end hands it back to Ada, the last caller
  // left who is still here.
  expect(floor()).toMatchObject({ status: 'busy', name: 'Ada' });
  // Anybody may tell hundreds of ends of what nobody heard of.
  service.tell('ptt-end-sos', ben);
  // Without a request id, the socket alone decides whose call ends.
  service.tell('ptt-end-sos', { socket_id: 'ada' });
  expect([alerts(), floor().status]).toEqual([[], 'idle']);
  // 1 for the earlier socket, 1 for its replacement, 2 with Ben, -1 after his end. The last end
  // leaves an empty list, whose negated length is -0, and toEqual tells that from 0.
  expect(lists).toEqual([1, 1, 2, -1, -0]);
});

it('names the caller whom the service lets be heard, not the latest', async () => {
  const { service, session } = await onAChannelWithSos(pass);
  const speaker = () => session.stay.state.currentFloorState.name;
  const cleo = { room: 'harbour', name: 'Cleo', socket_id: 'cleo', request_id: 'sos-3' };
  service.tell('new-participant-joined', cleo);
  // This has to come before the alerts: Ada already holds the floor when hers starts, so the calls
  // of Ben and Cleo don't displace her.
  service.tell('user-pushed-ptt-button', { ...ada, priority: 10_000 });
  const speakers = [ada, ben, cleo].map((caller) => {
    service.tell('ptt-start-sos', caller);
    return speaker();
  });
  service.tell('ptt-end-sos', cleo);
  expect([...speakers, speaker()]).toEqual(['Ada', 'Ada', 'Ada', 'Ada']);
  service.tell('user-pushed-ptt-button', { ...ben, priority: 10_000 });
  service.tell('ptt-start-sos', cleo);
  // Ben's talk already counts as one for a call for help, so Cleo's new alert leaves his name
  // there.
  expect(speaker()).toBe('Ben');
  service.tell('user-released-ptt-button', { ...ben, priority: 10_000 });
  service.tell('ptt-end-sos', cleo);
  // Ada and Ben are still on the list, yet the end of Cleo's call doesn't put either of them back
  // on a released floor.
  expect(session.stay.state.currentFloorState.status).toBe('released');
});

it('names whoever speaks again after a call for help that did not cut them off', async () => {
  const { service, session } = await onAChannelWithSos(pass);
  const floor = () => session.stay.state.currentFloorState;
  service.tell('user-pushed-ptt-button', { room: 'harbour', name: 'Cleo', socket_id: 'cleo', priority: 305 });
  for (const caller of [ada, ben]) service.tell('ptt-start-sos', caller);
  // Both alerts keep Cleo's talk beneath them, not each other. Ben's end shows Ada with Cleo still
  // beneath, and Ada's end uncovers Cleo.
  for (const caller of [ben, ada]) service.tell('ptt-end-sos', caller);
  expect(floor()).toMatchObject({ status: 'granted', name: 'Cleo', holderPriority: 305 });
  // The first alert may have ended their talk, and some services tell nobody.
  expect(service.all('ptt-sync-state').at(-1)).toMatchObject({ reason: 'periodic' });
  service.tell('ptt-start-sos', ada);
  // Cleo lets go while the alert covers their talk. If that didn't reach the state beneath, Ada's
  // end would show them speaking again.
  service.tell('user-released-ptt-button', { room: 'harbour', name: 'Cleo', socket_id: 'cleo' });
  service.tell('ptt-end-sos', ada);
  expect(floor().status).toBe('released');
});

it('lets others speak during a call for help, as far as the service does', async () => {
  const { service, session, alerts, isOpen } = await onAChannelWithSos(pass);
  const floor = () => session.stay.state.currentFloorState;
  service.tell('ptt-start-sos', ada);
  session.stay.floorEvents.applyFloorHolderFromState({ socket_id: 'ada', name: 'Ada' });
  expect(floor()).toMatchObject({ status: 'busy', name: 'Ada' });
  session.stay.floorEvents.applyFloorHolderFromState(undefined);
  expect([floor().status, alerts()]).toEqual(['idle', ['Ada']]);
  // An alert stops the microphone once, when it starts. It doesn't keep it shut for as long as it
  // lasts.
  void session.stay.floor.push('', '');
  await pass();
  expect(isOpen()).toBe(true);
  await session.stay.floor.release();
  expect([floor().status, alerts()]).toEqual(['released', ['Ada']]);
});

it('frees the floor of a caller who has gone, but keeps their alert and their last place', async () => {
  const { service, session, events, alerts } = await onAChannelWithSos(pass);
  let places: (string | undefined)[] = [];
  events.locations.subscribe((all) => (places = all.map(({ socketId }) => socketId)));
  const moves = (who: object) =>
    service.tell('user-location', { ...who, location: { latitude: 54.6, longitude: -3.1 } });
  service.tell('ptt-start-sos', ada);
  moves(ada);
  service.tell('peer-disconnected', ada);
  expect([session.stay.state.currentFloorState.status, alerts()]).toEqual(['idle', ['Ada']]);
  // Ben's move makes the list of places come again after Ada has gone. Without it, the check would
  // read the list from before she left.
  moves(ben);
  expect(places).toEqual(['ada', 'ben']);
});

it('knows whose line has broken, as far as the service says who is here', async () => {
  const { service, session } = await onAChannelWithSos(pass);
  const cutOff = () => session.stay.alerts.cutOff.map(({ name }) => name);
  for (const caller of [ada, ben]) service.tell('ptt-start-sos', caller);
  expect(cutOff()).toEqual([]);
  service.tell('peer-disconnected', ada);
  expect(cutOff()).toEqual(['Ada']);
  const hersToo = { ...ada, socket_id: 'her other phone', request_id: 'sos-4' };
  // Being here with a second device isn't enough: Ada counts as heard only once that device calls
  // too.
  service.tell('new-participant-joined', hersToo);
  expect(cutOff()).toEqual(['Ada']);
  service.tell('ptt-start-sos', hersToo);
  expect(cutOff()).toEqual([]);
  service.tell('peer-disconnected', hersToo);
  // Two entries, because the second device's call has a request id of its own and so didn't
  // replace the first.
  expect(cutOff()).toEqual(['Ada', 'Ada']);
  service.answers['ptt-join-request'] = ({ room }) => {
    // Without a list of members nobody can be said to be missing, so cutOff stays empty. The
    // microtask lets the device in only after this handler has returned its answer.
    queueMicrotask(() => service.letIn(room, { existingPeers: undefined }));
    return { ok: true };
  };
  service.breakConnection();
  await pass(3);
  expect(cutOff()).toEqual([]);
});

it('looks for a caller where they say when they ask, but after a break not where they were at first', async () => {
  const { service, session, events } = await onAChannelWithSos(pass);
  let alarms = 0;
  events.sosStarted.subscribe(() => alarms++);
  const at = (latitude: number) => ({ location: { latitude, longitude: -3.1 } });
  const places = () => session.stay.state.locations.map(({ name, location }) => [name, location.latitude]);
  // As the map had told the channel, before they went on.
  service.tell('user-location', { ...ada, ...at(53) });
  service.tell('ptt-start-sos', { ...ada, ...at(54.1) });
  expect(places()).toEqual([['Ada', 54.1]]);
  service.tell('ptt-start-sos', ben);
  // Told again over the same connection, so this is news of where she is now. The next one carries
  // no place and leaves 54.6 standing.
  service.tell('ptt-start-sos', { ...ada, ...at(54.6) });
  service.tell('ptt-start-sos', ada);
  expect([places(), alarms]).toEqual([[['Ada', 54.6]], 2]);

  service.answers['ptt-join-request'] = ({ room }) => {
    queueMicrotask(() => service.letIn(room, { existingPeers: [ada, ben] }));
    return { ok: true };
  };
  service.breakConnection();
  await pass(10);
  for (const caller of [ada, ben]) service.tell('ptt-start-sos', { ...caller, ...at(54.1) });
  // Over the new connection the same calls count as repeats: Ada's known 54.6 wins over the
  // repeated 54.1, while Ben had no place yet and takes his.
  expect(Object.fromEntries(places())).toEqual({ Ada: 54.6, Ben: 54.1 });
  expect(alarms).toBe(2);

  service.breakConnection();
  await pass(10);
  // They have ended that one meanwhile, and need help again.
  service.tell('ptt-start-sos', { ...ada, request_id: 'sos-3', ...at(55) });
  // A new request id makes it another call, so its place is taken although one is known for her
  // socket.
  expect(Object.fromEntries(places())).toMatchObject({ Ada: 55 });
});

it('takes no call of a channel that was left', async () => {
  const { service, session, store, alerts } = await onAChannelWithSos(pass);
  await store.removeKey('room_name');
  session.stay.state.wantedRoom = null;
  // SosAlerts.started compares no rooms itself, so this word has to be stopped before it gets
  // there.
  service.tell('ptt-start-sos', ada);
  expect([alerts(), session.stay.state.currentFloorState.status]).toEqual([[], 'idle']);
});

// The columns are the end of the title, the answer to the new join, the milliseconds until the
// call is told again (null for never) and the alerts that are left.
it.each<[string, object, number | null, string[]]>([
  ['stays while its caller is there', { existingPeers: [ada] }, null, ['Ada']],
  ['stays while they are there by another connection', { existingPeers: [{ name: 'Ada' }] }, null, ['Ada']],
  ['goes where only a namesake is there', { existingPeers: [{ name: 'Ada', account_id: 8 }] }, null, []],
  ['stays when it is told again at once, though its caller has gone', {}, 0, ['Ada']],
  ['stays when it is told again soon', {}, 3_500, ['Ada']],
  ['goes with a word when nobody knows of it any more', {}, null, []],
])("after a break, another's call for help %s", async (_what, answer, toldAgainAfter, left) => {
  const { service, events, alerts } = await onAChannelWithSos(pass);
  const lost: string[] = [];
  events.callerLost.subscribe(({ name }) => lost.push(name));
  // Ada has to be a member before she calls, as the alert takes its account id from the list of
  // members. Only that id tells her from the namesake with account 8.
  service.tell('new-participant-joined', { ...ada, account_id: 7 });
  service.tell('ptt-start-sos', ada);
  service.answers['ptt-join-request'] = ({ room }) => {
    queueMicrotask(() => {
      service.letIn(room, answer);
      // Zero is told in the same turn as the join. It would fail the truthiness check for the
      // timer below, just as null does.
      if (toldAgainAfter === 0) service.tell('ptt-start-sos', ada);
    });
    if (toldAgainAfter) setTimeout(() => service.tell('ptt-start-sos', ada), toldAgainAfter);
    return { ok: true };
  };
  service.breakConnection();
  // Long enough for the look that comes 5,000 ms after the return. A call told again after 3,500
  // ms is known over the new connection by then and stays.
  await pass(15);
  expect([alerts(), lost]).toEqual([left, left.length > 0 ? [] : ['Ada']]);
});

it.each([
  ['', []],
  [', though the one before is still there', [ada]],
])('takes the end of a call that goes by another connection since a break%s', async (_though, others) => {
  const { service, alerts } = await onAChannelWithSos(pass);
  service.tell('ptt-start-sos', ada);
  service.answers['ptt-join-request'] = ({ room }) => {
    // In the second case the old socket is still listed. The end is taken all the same, since the
    // alert hasn't been told again over the new connection.
    queueMicrotask(() => service.letIn(room, { existingPeers: [...others, { ...ada, socket_id: 'ada-2' }] }));
    return { ok: true };
  };
  service.breakConnection();
  await pass(10);
  expect(alerts()).toEqual(['Ada']);
  // The socket differs from the alert's, so the match rests on the request id and the person.
  service.tell('ptt-end-sos', { ...ada, socket_id: 'ada-2' });
  expect(alerts()).toEqual([]);
});

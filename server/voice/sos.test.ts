/*
 * Plays SOS requests through real connections against one practice server, which is started once
 * and shared by the tests. Before each test priya and kofi join anew; `ask` gives the answer to a
 * request, and `hears` waits for what a member is told. The room outlives the connections, so an
 * alert left running would reach the next test.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { PracticeServer } from '../PracticeServer.ts';
import { MemberInTest } from './MemberInTest.fixture.ts';

let server: PracticeServer;
let priya: MemberInTest;
let kofi: MemberInTest;

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
});
afterAll(() => server.stop());
beforeEach(async () => {
  priya = await MemberInTest.join(server, 'priya');
  kofi = await MemberInTest.join(server, 'kofi');
});
afterEach(async () => {
  // Closing the socket does not end an alert, so it has to be ended by request first. A test that
  // has already ended it gets the same answer.
  await kofi.ask('ptt-end-sos');
  for (const { socket } of [priya, kofi]) socket.close();
});

const location = { latitude: 46.5, longitude: 8.1 };
const start = () => kofi.ask('ptt-start-sos', { request_id: 'sos-1', location });

it('cuts in on anybody, and holds the floor until it ends', async () => {
  await priya.ask('user-pushed-ptt-button');
  expect(await start()).toMatchObject({ status: 'granted' });
  expect(await kofi.hears('ptt-floor-granted')).toMatchObject({ socket_id: kofi.id });
  expect(await priya.hears('ptt-floor-busy')).toMatchObject({ reason_code: 'sos_priority_active' });
  expect(await priya.hears('ptt-start-sos')).toMatchObject({ socket_id: kofi.id, location });
  expect(await priya.ask('user-pushed-ptt-button')).toMatchObject({ status: 'busy', socket_id: kofi.id });

  expect(await kofi.ask('ptt-end-sos')).toMatchObject({ status: 'ended' });
  expect(await priya.hears('ptt-end-sos')).toMatchObject({ socket_id: kofi.id });
  expect(await priya.ask('user-pushed-ptt-button')).toMatchObject({ status: 'granted' });
});

it('outlasts a lost connection, and is told to whoever comes later', async () => {
  await start();
  await priya.hears('ptt-start-sos');
  // The alert goes on under this id while kofi is away, and `kofi` itself will soon stand for
  // another connection.
  const before = kofi.id;
  kofi.socket.close();
  await priya.hears('peer-disconnected');
  expect(priya.events).not.toContain('ptt-end-sos');

  const jonas = await MemberInTest.join(server, 'jonas');
  expect(await jonas.hears('ptt-start-sos')).toMatchObject({ socket_id: before });
  // Assigned to the shared variable, so that `afterEach` ends the alert over the connection that
  // is open.
  kofi = await MemberInTest.join(server, 'kofi');
  for (const member of [priya, jonas]) {
    expect(await member.hears('ptt-end-sos')).toMatchObject({ socket_id: before });
    expect(await member.hears('ptt-start-sos')).toMatchObject({ socket_id: kofi.id, location });
  }
  jonas.socket.close();
});

it('is refused where the channel has none', async () => {
  const weather = await MemberInTest.join(server, 'amara', '15');
  expect(await weather.ask('ptt-start-sos')).toMatchObject({
    status: 'denied',
    reason_code: 'sos_not_allowed',
  });
  weather.socket.close();
});

/*
 * Starts a practice server with one or two hardships switched on and checks what members'
 * connections then get to hear. Most tests go through channelWith, which puts three people on
 * channel 11; those about admissions and news start their own server. Answers come back from ask,
 * while events are taken from each member's log with hears, which forgets whatever came before the
 * one it finds.
 */
import { afterEach, expect, it } from 'vitest';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';
import type { Hardships } from './Hardships.ts';
import { admissionFor, MemberInTest } from './MemberInTest.fixture.ts';

let server: PracticeServer;
afterEach(() => server.stop());

/**
 * They join one after the other, so the room's order is kofi, priya, mei. The server goes into the
 * shared variable, from which afterEach stops it.
 */
async function channelWith(hard: Hardships) {
  server = await PracticeServer.start({ port: 0, hard });
  const [kofi, priya, mei] = [
    await MemberInTest.join(server, 'kofi'),
    await MemberInTest.join(server, 'priya'),
    await MemberInTest.join(server, 'mei'),
  ];
  return { kofi, priya, mei };
}

it('gives an SOS no floor, though it cuts in on whoever speaks', async () => {
  const { kofi, priya } = await channelWith({ sosHasNoFloor: true });
  await priya.ask('user-pushed-ptt-button');
  expect(await kofi.ask('ptt-start-sos')).toMatchObject({ status: 'granted' });
  expect(await priya.hears('ptt-floor-released')).toMatchObject({ socket_id: priya.id });
  expect((await priya.ask('ptt-sync-state')).floor_holder).toBeUndefined();
  expect(await priya.ask('user-pushed-ptt-button')).toMatchObject({ status: 'granted' });
  // Priya's second press was granted by now, and without floorIsToldToAll that is told to her
  // alone. So a grant in Kofi's log could only be one for his SOS.
  expect(kofi.events).not.toContain('ptt-floor-granted');
});

it("tells everybody what becomes of somebody's floor", async () => {
  const { kofi, priya, mei } = await channelWith({ floorIsToldToAll: true });
  await priya.ask('user-pushed-ptt-button', { request_id: 'p' });
  await priya.ask('user-released-ptt-button', { request_id: 'p' });
  // Each log is read in order: a release that came before its grant would be forgotten by the
  // first hears, and the second would time out.
  for (const member of [kofi, priya, mei]) {
    expect(await member.hears('ptt-floor-granted')).toMatchObject({ socket_id: priya.id });
    expect(await member.hears('ptt-floor-released')).toMatchObject({ socket_id: priya.id });
  }
});

it('tells an alert once, and ends none by itself', async () => {
  const { kofi, priya } = await channelWith({ alertsAreToldOnce: true });
  await kofi.ask('ptt-start-sos', { request_id: 'sos-1' });
  kofi.socket.close();
  const again = await MemberInTest.join(server, 'kofi');
  const leila = await MemberInTest.join(server, 'leila');
  await again.ask('ptt-start-sos', { request_id: 'sos-1' });
  // Had Leila been told of the running alert when she came, the first one in her log would bear
  // the id of Kofi's closed connection.
  expect(await leila.hears('ptt-start-sos')).toMatchObject({ socket_id: again.id });
  expect(leila.events).not.toContain('ptt-start-sos');
  await again.ask('ptt-end-sos');
  // The first end that Priya hears is from the new connection, so losing the old one did not end
  // the alert.
  expect(await priya.hears('ptt-end-sos')).toMatchObject({ socket_id: again.id });
});

it('says a mere yes to a join, and names whoever comes among the others', async () => {
  const { kofi, priya } = await channelWith({ joinsAreToldLoosely: true });
  expect(await priya.ask('ptt-join-request')).toBe(true);
  // Priya finds herself in the list, as the last who came.
  expect(priya.welcome.existingPeers).toMatchObject([{ socket_id: kofi.id }, { socket_id: priya.id }]);
});

it('lets each admission open one connection', async () => {
  server = await PracticeServer.start({ port: 0, hard: { admissionsOpenOnce: true } });
  const token = await admissionFor(server, 'kofi', '11');
  const refusals: (string | null)[] = [];
  for (let attempt = 0; attempt < 3; attempt++) {
    // The same token is used three times. The member is built directly, since connect would fetch
    // a fresh token and expect to be let in.
    refusals.push(await new MemberInTest(server, '11', token).refusal());
  }
  expect(refusals).toEqual([null, 'rtc_token_replayed', 'rtc_token_expired']);
});

it('counts the news of an account from 1, alerts among them', async () => {
  server = await PracticeServer.start({ port: 0, hard: { newsCountFromOne: true } });
  const kofi = await MemberInTest.connect(server, 'kofi', 'presence');
  for (const name of ['live:message', 'live:alert', 'live:message'] as const) {
    server.signaling.tell(personCalled(server.organisation, 'kofi'), { name, data: {} });
  }
  // The count begins at 0, so the three events get 1, 2 and 3. The alert between the messages
  // takes 2, which it would not without this hardship.
  expect(await kofi.hears('live:message')).toMatchObject({ sequence: 1 });
  expect(await kofi.hears('live:message')).toMatchObject({ sequence: 3 });
});

it('tells people of their own streams, pictures among them', async () => {
  const { kofi, priya } = await channelWith({ ownStreamsAreTold: true, picturesAreTaken: true });
  const producerId = await kofi.speak(1, { kind: 'video' });
  // The match is exact: the event carries no name or socket id that would show Kofi the stream is
  // his own.
  expect(await kofi.hears('ptt-new-producer')).toEqual({ room: '11', producerId });
  expect((await kofi.ask('ptt-sync-state')).producers).toMatchObject([{ producer: producerId }]);
  expect(await priya.listen(producerId)).toMatchObject({ kind: 'video' });
});

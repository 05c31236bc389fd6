/*
 * Checks what members of a channel learn of each other: who is there, what they write, the signs
 * they show and where they are. Unlike a suite that joins anew for each test, amara and mei join
 * once and stay throughout, so what they show of themselves carries over from test to test. Only
 * their record of events is reset in between, and others such as kofi and jonas come and go within
 * a test.
 */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { MemberInTest } from './MemberInTest.fixture.ts';

let server: PracticeServer;
let amara: MemberInTest;
let mei: MemberInTest;

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
  amara = await MemberInTest.join(server, 'amara');
  mei = await MemberInTest.join(server, 'mei');
});
afterAll(() => server.stop());
afterEach(() => {
  amara.forget();
  mei.forget();
});

it('shows people who is there, and who comes and goes', async () => {
  // The priority is the team's rank times 100 plus the person's own: a team of rank 9 and a person
  // of rank 6 would give 9 * 100 + 6 = 906.
  expect(mei.welcome).toMatchObject({
    room: '11',
    my_priority: 906,
    existingPeers: [{ socket_id: amara.id, name: 'amara', account_id: 1 }],
  });
  // Amara was there first, so she hears of mei by an event, while mei finds amara in her welcome.
  expect(await amara.hears('new-participant-joined')).toMatchObject({ socket_id: mei.id, account_id: 3 });

  const jonas = await MemberInTest.join(server, 'jonas');
  await jonas.ask('ptt-leave-channel');
  expect(await amara.hears('peer-disconnected')).toMatchObject({ socket_id: jonas.id });
  // The connection is still open but belongs to no room any more. Each request must then be
  // answered with a call to join again.
  for (const event of ['ptt-sync-state', 'user-pushed-ptt-button']) {
    expect(await jonas.ask(event)).toMatchObject({ ok: false, status: 'denied', rejoin_required: true });
  }

  // The same connection may join once more, and under another name.
  await jonas.ask('ptt-join-request', { name: 'Jonas L.' });
  expect(await amara.hears('new-participant-joined')).toMatchObject({ name: 'Jonas L.' });
  // This time the server ends the connection; to the others it looks like any other leaving.
  server.signaling.hangUp(personCalled(server.organisation, 'jonas'));
  expect(await amara.hears('peer-disconnected')).toMatchObject({ socket_id: jonas.id });
});

it.each([
  ['ptt-message', { message: 'Fog on the pass' }],
  ['ptt-reaction', { reaction: 'ok' }],
  ['ptt-hand-status', { status: true }],
  ['ptt-speaker-status', { status: true }],
  ['ptt-whisper-status', { status: false }],
  ['ptt-listen-status', { audio_muted: true, whisper_closed: true }],
  ['ptt-link-quality', { quality: 'weak', protocol: 'relay' }],
])('passes on %s to everybody, as from its real sender', async (event, news) => {
  // Mei claims to be amara. The server has to take the sender from the connection and ignore both
  // fields.
  await mei.ask(event, { ...news, socket_id: amara.id, name: 'Amara' });
  const told = { room: '11', name: 'mei', socket_id: mei.id, ...news };
  // Compared with `toEqual`, so a field too many would fail as well.
  expect(await amara.hears(event)).toEqual(told);
  expect(await mei.hears(event)).toEqual(told);
});

it('tells newcomers what the others have shown of themselves', async () => {
  await mei.ask('ptt-hand-status', { status: true });
  // Both values are sent together, which also replaces the closed whisper that an earlier test may
  // have left on mei.
  await mei.ask('ptt-listen-status', { audio_muted: true, whisper_closed: false });
  await mei.ask('ptt-link-quality', { quality: 'bad', protocol: 'tcp' });
  const kofi = await MemberInTest.join(server, 'kofi');
  expect(kofi.welcome.existingPeers).toContainEqual(
    expect.objectContaining({
      socket_id: mei.id,
      hand_raised: true,
      audio_muted: true,
      whisper_closed: false,
      link_quality: 'bad',
      link_protocol: 'tcp',
    }),
  );
  kofi.socket.close();
});

it('keeps a private message between two, and tells a place to the others only', async () => {
  const kofi = await MemberInTest.join(server, 'kofi');
  // Sent without waiting for an answer; the events heard below show that it arrived.
  mei.socket.emit('ptt-private-message', { room: '11', message: 'Tea?', receiver: amara.id });
  expect(await amara.hears('ptt-private-message')).toMatchObject({ socket_id: mei.id, message: 'Tea?' });
  expect(await mei.hears('ptt-private-message')).toMatchObject({ receiver: amara.id });

  const location = { latitude: 46.5, longitude: 8.1, source: 'geolocation' };
  await mei.ask('send-my-location', { location });
  // The message went out before the place, and the place has been answered. A copy for kofi would
  // have been sent by now.
  expect(kofi.events).not.toContain('ptt-private-message');
  expect(await kofi.hears('user-location')).toMatchObject({ socket_id: mei.id, location });
  expect(mei.events).not.toContain('user-location');
  kofi.socket.close();
});

it('takes no words from somebody who is kept from writing', async () => {
  const person = personCalled(server.organisation, 'mei');
  // Set on the person while mei is on the channel: the next message must already be refused,
  // without a new join.
  person.permissions.chat_send_text = false;
  const message = { message: 'Hello', receiver: amara.id };
  expect(await mei.ask('ptt-message', message)).toMatchObject({ ok: false });
  expect(await mei.ask('ptt-private-message', message)).toMatchObject({ ok: false });
  // The ending covers both events, `ptt-message` and `ptt-private-message`.
  expect(amara.events.filter((event) => event.endsWith('message'))).toEqual([]);
  person.permissions = {};
});

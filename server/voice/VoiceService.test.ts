/*
 * Runs the voice service in a real practice server and talks to it through socket connections. The
 * tests change the organisation's records directly and then watch which answers, refusals and
 * events reach the members. A fresh server for each test keeps those changes apart. The last group
 * uses disturb to make the service misbehave on request, and checks that what was asked for still
 * takes effect or that the connection breaks as told.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { LiveEvent } from '../../src/account/contract/LiveEvent.ts';
import { personCalled } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { admissionFor, MemberInTest } from './MemberInTest.fixture.ts';

let server: PracticeServer;

beforeEach(async () => {
  // Port 0 lets the system pick a free one.
  server = await PracticeServer.start({ port: 0 });
});
afterEach(() => server.stop());

/**
 * Looked up anew at each call, because the server is another one in each test.
 */
const person = (handle: string) => personCalled(server.organisation, handle);
const channel = (id: string) => server.organisation.channels.find((one) => one.id === id);

describe('an admission', () => {
  it('opens its own channel and no other', async () => {
    const member = await MemberInTest.connect(server, 'amara', '12');
    const mismatch = { error: 'channel_mismatch' };
    // The payload is spread after the member's own room in ask, so this room replaces 12.
    expect(await member.ask('ptt-join-request', { room: '11' })).toMatchObject(mismatch);
    expect(await member.ask('ptt-join-request')).toEqual({ ok: true });
    await member.ask('ptt-message', { room: '11', message: 'Hello' });
    // A message for the wrong channel is reported by an event of its own, which names the room
    // that was asked for.
    expect(await member.hears('ptt-error')).toEqual({ code: 'channel_mismatch', asked_room: '11' });

    const presence = await MemberInTest.connect(server, 'amara', 'presence');
    expect(await presence.ask('ptt-join-request')).toMatchObject(mismatch);
  });

  // Each row holds the code to expect and the change that brings it about. The changes pick the
  // first admission, device or session, which is Kofi's, as nobody else has signed in.
  it.each<[string, (organisation: Organisation, kofi: Person) => void]>([
    ['expired_rtc_admission', ({ admissions: [one] }) => one?.expiresAt.setTime(0)],
    ['customer_account_disabled', (_, kofi) => Object.assign(kofi, { approval: 'disabled' })],
    ['customer_device_rejected', ({ devices: [one] }) => Object.assign(one ?? {}, { approval: 'rejected' })],
    [
      'invalid_rtc_admission',
      ({ sessions: [one] }) => Object.assign(one ?? {}, { endedBecause: 'password_reset' }),
    ],
    ['rtc_admission_denied', (_, kofi) => Object.assign(kofi.permissions, { channel_join: false })],
    ['channel_denied', ({ channels: [one] }) => one?.members.splice(0)],
  ])('is refused with %s once that is so', async (code, happens) => {
    // The token is fetched before the change, so that it is the connection that meets the refusal
    // and not the request for an admission.
    const token = await admissionFor(server, 'kofi', '11');
    happens(server.organisation, person('kofi'));
    expect(await new MemberInTest(server, '11', token).refusal()).toBe(code);
  });

  it('ends with the run of the service, unlike a session', async () => {
    const token = await admissionFor(server, 'kofi', '11');
    const { organisation, origin } = server;
    await server.stop();
    // The new server takes over the same port and the same organisation. The session lives in
    // those records and stays, while the admission is no longer accepted.
    server = await PracticeServer.start({ port: Number(new URL(origin).port), organisation });
    expect(await new MemberInTest(server, '11', token).refusal()).toBe('invalid_rtc_admission');
    expect(organisation.sessions).toHaveLength(1);
  });
});

describe('the live line', () => {
  // The changes are functions because the server they reach into does not exist yet when the table
  // is built. None of them calls the voice service: changing the record is enough to bring the
  // event.
  it.each<[string, string, object, () => void]>([
    ['live:account-changed', 'rights', {}, () => (person('kofi').permissions.ptt = false)],
    [
      'live:account-changed',
      'picture',
      { changed: ['picture'] },
      () => (person('kofi').profile.preset = 'dusk'),
    ],
    [
      'live:channel-changed',
      'updated',
      { channel_id: '11' },
      () => Object.assign(channel('11') ?? {}, { name: 'All' }),
    ],
    [
      'live:channel-changed',
      'deleted',
      { channel_id: '15' },
      () => server.organisation.channels.splice(4, 1),
    ],
    ['live:membership-changed', 'added', { channel_id: '12' }, () => channel('12')?.members.push(8)],
    ['live:membership-changed', 'removed', { channel_id: '16' }, () => channel('16')?.members.splice(0)],
    ['live:members-changed', 'avatar', { user_id: 1 }, () => (person('amara').profile.preset = 'dusk')],
    ['live:members-changed', 'avatar', { user_id: 1 }, () => (person('amara').avatarPrivacy = 'none')],
  ])('brings %s (%s)', async (event, operation, data, happens) => {
    // A presence connection joins no room, and still hears the news of its account.
    const kofi = await MemberInTest.connect(server, 'kofi', 'presence');
    happens();
    expect(await kofi.hears(event)).toMatchObject({ account_id: '8', data: { operation, ...data } });
  });

  it('counts the events of each account, heard or not', async () => {
    const tell = () => server.signaling.tell(person('kofi'), { name: 'live:message', data: {} });
    // An event that LiveEvent cannot read counts as 0, so the sum below would not come out.
    const next = async (member: MemberInTest) =>
      LiveEvent.tryParse('live:message', await member.hears('live:message'))?.sequence ?? 0;
    const kofi = await MemberInTest.connect(server, 'kofi', 'presence');
    const amara = await MemberInTest.connect(server, 'amara', 'presence');
    tell();
    const first = await next(kofi);
    kofi.socket.close();
    tell();
    const again = await MemberInTest.join(server, 'kofi');
    tell();
    // If the first message had number n, the one told while Kofi was away took n + 1, and this one
    // has n + 2. His second connection is on a channel instead of presence, and hears it all the
    // same.
    expect(await next(again)).toBe(first + 2);
    expect(amara.events).toEqual([]);
  });
});

it('changes the rank of somebody on a channel, and sends them away when it is taken from them', async () => {
  const jonas = await MemberInTest.join(server, 'jonas', '12');
  const amara = await MemberInTest.join(server, 'amara', '12');
  person('jonas').rank = 7;
  expect(await jonas.hears('ptt-standing-changed')).toEqual({ my_priority: 507 });
  // Amara is the first member in the list.
  channel('12')?.members.shift();
  // Her log outlives her connection, so the event can still be read after she was sent away.
  expect(await amara.hears('live:membership-changed')).toMatchObject({ data: { operation: 'removed' } });
  expect(await jonas.hears('peer-disconnected')).toMatchObject({ socket_id: amara.id });
  expect(amara.socket.connected).toBe(false);
});

describe('misbehaviour on purpose', () => {
  const press = { request_id: 'press-1' };

  it('answers late, never, twice or wrongly, though the deed is done', async () => {
    const amara = await MemberInTest.join(server, 'amara');
    const mei = await MemberInTest.join(server, 'mei');
    let letGo = () => {};
    const after = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    server.disturb('user-pushed-ptt-button', { after });
    // Not awaited here: the answer is held back until letGo is called further down, and waiting
    // for it now would time out.
    const late = mei.ask('user-pushed-ptt-button', press);
    // Amara hears of the press while its answer is still held back, so the floor was given without
    // waiting for it. The release then overtakes that answer.
    await amara.hears('user-pushed-ptt-button');
    expect(await mei.ask('user-released-ptt-button', press)).toEqual({ status: 'released' });
    letGo();
    expect(await late).toMatchObject({ status: 'granted' });

    server.disturb('ptt-message', { answers: 0 });
    // Sent past ask, which would wait nine seconds for an answer that never comes.
    await expect(mei.socket.timeout(50).emitWithAck('ptt-message', { message: 'Hello' })).rejects.toThrow();
    expect(await amara.hears('ptt-message')).toMatchObject({ message: 'Hello' });

    const packets: unknown[] = [];
    // The client calls back once for each request and drops a second answer, so the raw packets
    // are counted instead.
    mei.socket.io.engine.on('packet', ({ data }) => packets.push(data));
    server.disturb('ptt-hand-status', { answers: 2 });
    await mei.ask('ptt-hand-status', { status: true });
    // In Socket.IO's protocol an acknowledgement starts with a 3, then the number of the request,
    // then the answer as a list: 35[{"ok":true}] answers request 5.
    const answers = () => packets.filter((data) => /^3\d+\[{"ok":true}]$/.test(String(data)));
    // The ask above is through with the first answer; the second may still be on its way.
    await vi.waitFor(() => expect(answers()).toHaveLength(2));

    // Disturbances of one event queue up and are used one per request: the first answer is null,
    // the second an error, the third normal again.
    server.disturb('ptt-sync-state', { body: null });
    server.disturb('ptt-sync-state', { code: 'service_unavailable' });
    expect(await mei.ask('ptt-sync-state')).toBeNull();
    expect(await mei.ask('ptt-sync-state')).toMatchObject({ ok: false, error: 'service_unavailable' });
    expect(await mei.ask('ptt-sync-state')).toMatchObject({ ok: true });
  });

  it('breaks connections, and refuses to take somebody back', async () => {
    const amara = await MemberInTest.join(server, 'amara');
    const mei = await MemberInTest.join(server, 'mei');
    server.disturb('ptt-reaction', { drop: true });
    // Emitted without asking for an answer, since the connection breaks instead.
    mei.socket.emit('ptt-reaction', { reaction: 'ok' });
    expect(await amara.hears('peer-disconnected')).toMatchObject({ socket_id: mei.id });
    expect(amara.events).not.toContain('ptt-reaction');

    const token = await admissionFor(server, 'mei', '11');
    // For the connection itself the path stands in place of an event's name.
    server.disturb('/rtc/signaling', { code: 'customer_account_banned' });
    expect(await new MemberInTest(server, '11', token).refusal()).toBe('customer_account_banned');
    // The refusal was used up by the first attempt. The same token then works, as admissions may
    // be used again unless admissionsOpenOnce is set.
    expect(await new MemberInTest(server, '11', token).refusal()).toBeNull();
  });
});

/*
 * Plays members of one channel against a running practice server and checks what each of them
 * hears about streams and whispers. The server is started once and shared by the tests, while
 * amara and mei join anew before each test and close their sockets after it. A test therefore
 * starts with fresh connections but with the same organisation, and puts back whatever it changes
 * there. Most checks follow one pattern: one member acts, and another one's events or answers show
 * the effect.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { MemberInTest } from './MemberInTest.fixture.ts';

let server: PracticeServer;
let amara: MemberInTest;
let mei: MemberInTest;

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
});
afterAll(() => server.stop());
beforeEach(async () => {
  amara = await MemberInTest.join(server, 'amara');
  mei = await MemberInTest.join(server, 'mei');
});
afterEach(() => {
  for (const { socket } of [amara, mei]) socket.close();
});

it('offers a stream to everybody else, until it is closed or opened anew', async () => {
  const producer = await amara.speak();
  expect(await mei.hears('ptt-new-producer')).toMatchObject({ producerId: producer, socket_id: amara.id });
  expect(await mei.listen(producer)).toMatchObject({ producerId: producer, rtpParameters: {} });
  // Somebody who comes later missed the announcement, so the welcome has to list the streams that
  // are open already.
  const kofi = await MemberInTest.join(server, 'kofi');
  const stream = { producer, socket_id: amara.id };
  expect(kofi.welcome.existingProducers).toMatchObject([stream]);
  expect((await mei.ask('ptt-sync-state')).producers).toMatchObject([stream]);
  // The list holds what the asker can hear, and that leaves out their own stream.
  expect((await amara.ask('ptt-sync-state')).producers).toEqual([]);

  // Nothing closes the first stream here: opening the second one ends it, so its end is told
  // before the new one is offered.
  const newer = await amara.speak();
  expect(await mei.hears('producer-closed')).toMatchObject({ producer_id: producer });
  expect(await mei.hears('ptt-new-producer')).toMatchObject({ producerId: newer });
  expect(await mei.listen(producer)).toMatchObject({ error: 'stream_ended' });
  // A lost connection has to end the stream as well, without a word from the app.
  amara.socket.close();
  expect(await mei.hears('producer-closed')).toMatchObject({ producer_id: newer });
  kofi.socket.close();
});

it('leaves no stream open of which its member has opened two at once, or has left while it was opened', async () => {
  // Both requests may find no earlier stream to end, because neither is finished yet. The check
  // after the stream is made closes the one that came through first, so only the second stays
  // open.
  const streams = await Promise.all([amara.speak(1), amara.speak(2)]);
  const isOpen = async (producer: string) => (await mei.listen(producer)).error !== 'stream_ended';
  expect(await Promise.all(streams.map(isOpen))).toEqual([false, true]);
  expect((await mei.ask('ptt-sync-state')).producers).toMatchObject([{ producer: streams[1] }]);

  mei.forget();
  // The leaving overtakes the stream that is still being made. The server then finds the member's
  // media gone, closes the new stream and refuses, so `late` is undefined. The `producer-closed`
  // that mei hears belongs to the second stream from above.
  const [late] = await Promise.all([amara.speak(3), amara.ask('ptt-leave-channel')]);
  // A round trip for mei: what was sent to her before this answer has arrived by the time her
  // events are compared.
  await mei.ask('ptt-sync-state');
  expect([late, mei.events]).toEqual([undefined, ['producer-closed', 'peer-disconnected']]);
});

it("lets nobody use another member's way to the room", async () => {
  // With amara's welcome, mei names amara's transports in her requests. The server compares them
  // with mei's own and refuses.
  mei.welcome = amara.welcome;
  expect(await mei.speak()).toBeUndefined();
  expect(await mei.listen(await amara.speak())).toMatchObject({ error: 'request_malformed' });
});

it('tells whoever may no longer listen to stop', async () => {
  const producer = await amara.speak();
  await mei.listen(producer);
  const channel = server.organisation.channels.find(({ id }) => id === '11');
  // The right is taken away in the organisation itself while mei is listening. She asks for
  // nothing: the order to stop has to reach her unasked.
  Object.assign(channel?.permissions ?? {}, { can_listen: false });
  expect(await mei.hears('ptt-stop-listening')).toMatchObject({ producer_id: producer });
  expect(await mei.listen(producer)).toMatchObject({ error: 'listening_not_allowed' });
  // The organisation outlives this test, so later ones need the right back.
  Object.assign(channel?.permissions ?? {}, { can_listen: true });
});

it('has everybody join again when the sound is lost', async () => {
  // Closes the voice part only; the sockets stay connected and the members stay in their room.
  await server.voice.close();
  for (const member of [amara, mei]) {
    expect(await member.hears('ptt-error')).toMatchObject({ rejoin_required: true });
    // This is a join by somebody who is still in the room. It renews their sound without telling
    // the others that they left, which the last check confirms.
    await member.ask('ptt-join-request', { name: 'again' });
    // The new welcome names new transports. With the old ones, speaking would be refused as
    // `request_malformed`.
    member.welcome = await member.hears('joined-room');
  }
  const producer = await amara.speak();
  expect(await mei.listen(producer)).toMatchObject({ producerId: producer });
  expect(amara.events).not.toContain('peer-disconnected');
});

describe('a whisper', () => {
  const whisper = (from: MemberInTest, to: MemberInTest) => from.ask('ptt-whispering', { target: to.id });

  it('is told to whom it is for, and ends for both when either is gone', async () => {
    const kofi = await MemberInTest.join(server, 'kofi');
    // A whisper needs an open stream to carry it; without one the answer would be `no_stream`.
    const producer_id = await mei.speak();
    expect(await whisper(mei, amara)).toMatchObject({ ok: true });
    expect(await amara.hears('ptt-whispering')).toMatchObject({ socket_id: mei.id, producer_id });
    expect(await mei.ask('ptt-sync-state')).toMatchObject({ whispering_to: amara.id, whispered_by: '' });
    expect(await amara.ask('ptt-sync-state')).toMatchObject({ whispering_to: '', whispered_by: mei.id });

    await mei.ask('ptt-end-whispering');
    expect(await amara.hears('ptt-end-whispering')).toMatchObject({ socket_id: mei.id });
    // Whoever ends a whisper by their own request gets the answer and no event besides.
    expect(mei.events).not.toContain('ptt-end-whispering');
    await whisper(mei, amara);
    amara.socket.close();
    // Here the listener is the one who went, so the whisperer has to be told, with `target` naming
    // who is gone.
    expect(await mei.hears('ptt-end-whispering')).toMatchObject({ socket_id: mei.id, target: amara.id });
    // Kofi was on the channel all the time and must have learnt nothing of the whisper.
    expect(kofi.events).not.toContain('ptt-whispering');
    kofi.socket.close();
  });

  it('is refused with its reason', async () => {
    const kofi = await MemberInTest.join(server, 'kofi');
    const amaraHerself = personCalled(server.organisation, 'amara');
    const reason = async (from: MemberInTest, to: MemberInTest) => (await whisper(from, to)).reason;
    expect(await reason(kofi, amara)).toBe('whisper_not_allowed');
    expect(await reason(mei, mei)).toBe('not_on_channel');
    // Mei may whisper and amara is there, so the next thing lacking is a stream. Once she speaks,
    // the same request gets as far as amara's own wish not to be whispered to.
    expect(await reason(mei, amara)).toBe('no_stream');
    await mei.speak();
    amaraHerself.profile.acceptsWhisper = false;
    expect(await reason(mei, amara)).toBe('whisper_closed');
    amaraHerself.profile.acceptsWhisper = true;

    const jonas = await MemberInTest.join(server, 'jonas');
    await jonas.speak();
    // One listener takes one whisper at a time: jonas now has amara's ear, so mei is turned away.
    await whisper(jonas, amara);
    expect(await reason(mei, amara)).toBe('busy');
    for (const { socket } of [kofi, jonas]) socket.close();
  });

  it('gives way to a press of the talk button', async () => {
    await mei.speak();
    await whisper(mei, amara);
    await mei.ask('user-pushed-ptt-button');
    // Mei did not ask for this end, so unlike after `ptt-end-whispering` she is told of it too.
    await vi.waitFor(() => expect(mei.events).toContain('ptt-end-whispering'));
    expect(await amara.hears('ptt-end-whispering')).toMatchObject({ reason: 'talking' });
  });
});

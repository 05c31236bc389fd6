/*
 * Takes a whole session, with fake devices, clock and service, through the troubles that sound can
 * have, and checks what is done about them: a speaker's voice is fetched anew, a microphone is
 * opened anew, a lost voice is rebuilt, a link is judged. A test sets what the statistics show,
 * lets seconds pass so that the checks come due, and then reads the outcome from the service's
 * requests, the microphones opened and the session's state.
 */
import { generateConsumerRemoteParameters } from 'mediasoup-client/fakeParameters';
import { describe, expect, it, vi } from 'vitest';
import { silence } from '../session/SessionInTest.fixture.ts';
import { pass, voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

/**
 * Called outside the tests, because it registers the hooks that install clock and device before
 * each of them; `voiceSession` builds on both.
 */
const device = voiceInTest();

const ada = { room: 'harbour', name: 'Ada', socket_id: 'ada', priority: 305 };

async function onTheChannel() {
  const all = await voiceSession();
  const { session, service } = all;
  await all.join({
    existingPeers: [ada],
    existingProducers: [{ producer: 'ada-1', socket_id: 'ada' }],
  });
  service.answers['user-pushed-ptt-button'] = () => ({ status: 'granted' });
  return {
    ...all,
    /** From now on so much comes of a voice, and no more. */
    moves(voice: 'ada' | 'mine', bytes: number) {
      const { consumers, producer } = session.stay.state;
      // The total is 0 for a reading at this very moment and `bytes` for each later one. With 200
      // it grows by 200 once and then stands still.
      const now = Date.now();
      const [one, type] =
        voice === 'mine' ? [producer, 'outbound-rtp'] : [consumers.get('ada-1'), 'inbound-rtp'];
      const key = voice === 'mine' ? 'bytesSent' : 'bytesReceived';
      if (!one) throw new Error('There is no such voice.');
      // Sits on the one producer or consumer that exists now. A voice that is made anew afterwards
      // has its own statistics, not these.
      vi.spyOn(one, 'getStats').mockImplementation(async () => {
        const total = Date.now() > now ? bytes : 0;
        return new Map([['1', { type, [key]: total }]]) as unknown as RTCStatsReport;
      });
    },
  };
}

describe('a speaker who is not heard', () => {
  // The limit lies between the two rows: 200 bytes still count as silence, 201 as a voice.
  it.each([
    ['is fetched anew', 200, ['ada-1', 'ada-1']],
    ['is left alone while something comes', 201, ['ada-1']],
  ])('%s', async (_what, bytes, fetched) => {
    const { service, moves } = await onTheChannel();
    moves('ada', bytes);
    service.tell('user-pushed-ptt-button', ada);
    await pass(4);
    expect(service.all('ptt-create-consumer').map(({ producerId }) => producerId)).toEqual(fetched);
    // Each fetching after the first goes with one closing, so the old consumer doesn't stay beside
    // the new one.
    expect(service.all('ptt-close-consumer')).toHaveLength(fetched.length - 1);
  });

  it('is not judged once they have stopped, and fetched anew only once in a while', async () => {
    const { service, session } = await onTheChannel();
    service.tell('user-pushed-ptt-button', ada);
    await pass(1);
    // She stops after one second, before her silence could be judged. The five seconds after that
    // must not bring a closing, although nothing was ever received.
    service.tell('user-released-ptt-button', ada);
    await pass(5);
    expect(service.all('ptt-close-consumer')).toEqual([]);
    // Nothing has ever come from her: a browser doesn't even count then.
    for (let time = 0; time < 3; time++) {
      service.tell('user-pushed-ptt-button', ada);
      await pass(4);
    }
    // Three presses with four seconds each, all unheard, bring one closing and not three: a voice
    // just fetched is given time. The single consumer left shows that it was replaced and not
    // added.
    expect(service.all('ptt-close-consumer')).toHaveLength(1);
    expect(session.stay.state.consumers.size).toBe(1);
  });

  it('is fetched anew also right after another one was', async () => {
    const { service } = await onTheChannel();
    const ben = { ...ada, name: 'Ben', socket_id: 'ben' };
    service.tell('ptt-new-producer', { room: 'harbour', producerId: 'ben-1', socket_id: 'ben' });
    await pass(1);
    // Ada's voice is fetched anew four seconds before Ben's comes due. The wait after a fetching
    // must not hold back somebody else's voice.
    for (const who of [ada, ben]) {
      service.tell('user-pushed-ptt-button', who);
      await pass(4);
    }
    const closed = service.all('ptt-close-consumer').map(({ producerId }) => producerId);
    expect(closed).toEqual(['ada-1', 'ben-1']);
  });

  it('is fetched anew also where they show something beside it', async () => {
    const { service } = await onTheChannel();
    const usual = service.answers['ptt-create-consumer'];
    const { rtpParameters } = generateConsumerRemoteParameters({ codecMimeType: 'video/VP8' });
    // Only 'picture' is answered with video; other producers get the usual voice.
    service.answers['ptt-create-consumer'] = (payload) =>
      payload.producerId === 'picture' ? { id: '1', rtpParameters } : usual?.(payload);
    // The picture is announced first and under the same `socket_id`, so a search that stopped at
    // Ben's first producer would miss his voice. Both are expected to be closed, in this order.
    for (const producerId of ['picture', 'ben-1'])
      service.tell('ptt-new-producer', { room: 'harbour', producerId, socket_id: 'ben' });
    await pass(2);
    service.tell('user-pushed-ptt-button', { ...ada, name: 'Ben', socket_id: 'ben' });
    await pass(4);
    const closed = service.all('ptt-close-consumer').map(({ producerId }) => producerId);
    expect(closed).toEqual(['picture', 'ben-1']);
  });

  it('is not fetched on the next channel', async () => {
    const { service, session, join } = await onTheChannel();
    // The closing stays unanswered until `held[0]` is called below. The fetching anew therefore
    // hangs halfway while this person changes the channel.
    service.answers['ptt-close-consumer'] = () => silence;
    service.tell('user-pushed-ptt-button', ada);
    await pass(4);
    session.joining.leaveChannel();
    await join();
    service.held[0]?.({ ok: true });
    await pass(4);
    // The second `join` names no producers, so the one request is from the first channel. Another
    // would be Ada's old voice, fetched where it doesn't belong.
    expect(service.all('ptt-create-consumer')).toHaveLength(1);
  });
});

// The same limit as for a speaker: 200 bytes sent lead to a second microphone, 201 leave the first
// alone. In both cases this person is heard in the end.
it.each([
  ['opens the microphone anew when nothing of a talk goes out', 200, 2],
  ['leaves a microphone alone that is heard', 201, 1],
])('%s', async (_what, bytes, opened) => {
  const { session, moves, isHeard } = await onTheChannel();
  moves('mine', bytes);
  await session.stay.floor.push('', '');
  await pass(4);
  expect([device.microphones.length, isHeard()]).toEqual([opened, true]);
});

it('opens no other microphone while the way for the voice is only opening', async () => {
  const { session, service, join } = await voiceSession();
  service.answers['user-pushed-ptt-button'] = () => ({ status: 'granted' });
  // Answers as usual but never moves the transport to 'connected'. That nothing goes out is then
  // no sign of a bad microphone, and after three seconds there is still just the first one.
  service.answers['ptt-connect-transport'] = () => ({ result: true });
  await join();
  await session.stay.floor.push('', '');
  await pass(3);
  expect([device.microphones.length, session.stay.microphone.wantsToBeHeard]).toEqual([1, true]);
});

it('makes a voice anew that got lost on the channel', async () => {
  const { session } = await onTheChannel();
  session.stay.microphone.dropCapture();
  await pass(11);
  // `false` rather than undefined shows that there is a producer again, and that it is open.
  expect([session.stay.lifecycle.phase, session.stay.state.producer?.closed]).toEqual(['ready', false]);
});

it('calls a connection weak because of a hole for a few seconds, however often somebody asks', async () => {
  const { session, events } = await onTheChannel();
  const sound = { sent: 0, lost: 0 };
  // Built from the running totals at each call. The third entry belongs to the second by
  // `localId`, which ties the lost packets to those sent.
  const report = () =>
    new Map<string, object>([
      ['1', { type: 'candidate-pair', selected: true, protocol: 'udp' }],
      ['2', { type: 'outbound-rtp', id: '2', packetsSent: sound.sent }],
      ['3', { type: 'remote-inbound-rtp', id: '3', localId: '2', packetsLost: sound.lost }],
    ]) as unknown as RTCStatsReport;
  for (const transport of [session.stay.state.sendTransport, session.stay.state.recvTransport]) {
    if (transport) vi.spyOn(transport, 'getStats').mockImplementation(async () => report());
  }
  const told: string[] = [];
  for (let second = 1; second <= 30; second++) {
    // Fifty packets a second make 600 by second 12, when 500 are lost at one stroke. After that
    // the total of lost ones stands still, so only a look at recent seconds can find the link good
    // again.
    sound.sent += 50;
    if (second === 12) sound.lost += 500;
    await pass(1);
    // An extra reading every other second, besides what the watches read themselves. It must
    // neither shorten nor stretch the time for which the hole counts.
    if (second % 2 === 0) await session.stay.watches.readLink();
    told.push(events.myLink.value.quality);
  }
  // `told[0]` belongs to second 1, so an index above 10 means second 12 or later, after the loss.
  // `slice(19)` covers seconds 20 to 30, eleven readings that are all good again.
  expect(told.lastIndexOf('bad')).toBeGreaterThan(10);
  expect(told.slice(19)).toEqual(Array(11).fill('good'));
});

it('tells the others the worse of both ways, and takes what they tell', async () => {
  const { session, service, events } = await onTheChannel();
  const { sendTransport, recvTransport } = session.stay.state;
  // WebRTC gives round trips in seconds: 0.02 is 20 milliseconds, and 0.4 is 400.
  const link = (roundTripTime: number) =>
    new Map<string, object>([
      ['1', { type: 'candidate-pair', selected: true, protocol: 'udp' }],
      ['2', { type: 'remote-inbound-rtp', roundTripTime }],
    ]) as unknown as RTCStatsReport;
  if (sendTransport) vi.spyOn(sendTransport, 'getStats').mockResolvedValue(link(0.02));
  await pass(5);
  if (recvTransport) vi.spyOn(recvTransport, 'getStats').mockResolvedValue(link(0.4));
  await pass(5);
  // The lists must match in length too, so one message in all is expected: the quick sending way
  // of the first five seconds brought none, and the slow receiving way decides although the other
  // is still quick.
  expect(service.all('ptt-link-quality')).toMatchObject([{ quality: 'weak', protocol: 'udp', name: 'Kim' }]);
  expect(events.myLink.value.quality).toBe('weak');

  service.tell('ptt-link-quality', { socket_id: 'ada', quality: 'bad', protocol: 'tcp' });
  expect(session.stay.state.participants).toMatchObject([{ linkQuality: 'bad', linkProtocol: 'tcp' }]);
  // Not awaited yet, so the channel is left while the reading is under way. Its late result must
  // not overwrite the link that leaving has reset.
  const reading = session.stay.watches.readLink();
  session.joining.leaveChannel();
  await reading;
  expect(events.myLink.value).toMatchObject({ quality: 'good', connected: false });
});

/*
 * Joins a channel against a service and audio that are faked, and checks which of the others'
 * voices are asked for, played, silenced and let go. A test tells the session what the service
 * would tell it, lets time go by with `pass`, because a fetch on a channel waits before it asks,
 * and then compares what is heard. Where the moment of an answer matters, the service is set to
 * `silence`, and the test answers the held request itself.
 */
import { generateConsumerRemoteParameters } from 'mediasoup-client/fakeParameters';
import { FakeHandler } from 'mediasoup-client/handlers/FakeHandler';
import { describe, expect, it, vi } from 'vitest';
import { readObject } from '../../host/readers.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { silence } from '../session/SessionInTest.fixture.ts';
import type { VoiceSession } from '../session/VoiceSession.ts';
import { FakeAudio, pass, voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

voiceInTest();

const ada = { producer: 'ada-1', socket_id: 'ada', name: 'Ada' };
const ben = { producer: 'ben-1', socket_id: 'ben', name: 'Ben' };

async function onTheChannel(existingProducers: readonly object[] = []) {
  const all = await voiceSession();
  const { service, session } = all;
  await all.join({ existingProducers });
  return {
    ...all,
    // A consumer that is there but silenced has its track disabled, and does not count. The order
    // is that of the map, so a voice that is fetched later stands behind those already there.
    heard: () => [...session.stay.state.consumers].filter(([, { track }]) => track.enabled).map(([id]) => id),
    // Repeated requests stay in the list, which lets the tests count the attempts.
    asked: () => service.all('ptt-create-consumer').map(({ producerId }) => producerId),
    // An announcement names the voice as `producerId`, whereas the lists of those already there
    // name it as `producer`.
    appear: ({ producer, ...more }: typeof ada) =>
      service.tell('ptt-new-producer', { ...more, producerId: producer, room: 'harbour' }),
  };
}

it('plays whoever is here, and whoever comes, for as long as they are', async () => {
  const { service, heard, appear, session } = await onTheChannel([ada]);
  const arrived = vi.fn();
  session.events.voiceArrived.subscribe(arrived);
  appear(ben);
  // The second announcement comes while the first fetch is still waiting. `consume` finds the
  // voice in `fetching` and returns, so it arrives only once.
  appear(ben);
  await pass(1);
  expect([heard(), FakeAudio.playing.size]).toEqual([['ada-1', 'ben-1'], 2]);
  expect(arrived).toHaveBeenCalledOnce();

  service.tell('producer-closed', { producer_id: 'ada-1' });
  expect([heard(), FakeAudio.playing.size]).toEqual([['ben-1'], 1]);
  session.joining.leaveChannel();
  expect([heard(), FakeAudio.playing.size]).toEqual([[], 0]);
});

it('leaves no place in the description empty: whoever comes next takes over that of a voice which has gone', async () => {
  const { service, heard, appear } = await onTheChannel([ada, ben]);
  const emptied = vi.spyOn(FakeHandler.prototype, 'stopReceiving');
  for (const { producer } of [ada, ben]) service.tell('producer-closed', { producer_id: producer });
  await pass(1);
  // Both consumers are paused and rest, but none is closed yet: closing would leave an empty place
  // behind.
  expect(emptied).not.toHaveBeenCalled();
  appear({ producer: 'kim-1', socket_id: 'kim', name: 'Kim' });
  await pass(1);
  // One call with one id: the newcomer closes only the oldest resting consumer. The other one goes
  // on resting until somebody else comes.
  expect([emptied.mock.calls, heard()]).toEqual([[[[expect.any(String)]]], ['kim-1']]);
});

it('fetches hardly any voice of a program that opens its microphone without end, unless it speaks or calls for help; all others at once', async () => {
  const { service, heard, asked, appear } = await onTheChannel();
  const isGone = (producer: string) => service.tell('producer-closed', { producer_id: producer });
  for (let count = 1; count <= 20; count++) {
    appear({ ...ada, producer: `ada-${count}` });
    // Both gaps are shorter than `soonAgain`, so the row is never broken and the count goes on
    // growing. Even the short one is longer than the 200 ms before a first attempt, so a voice
    // that is not held back would be asked for.
    await pass(count % 2 ? 9 : 0.25);
    isGone(`ada-${count}`);
  }
  // A count above 3 makes a connection restless. From the fourth voice on, the fetch waits for its
  // speaker, and each voice is gone before the ten seconds are over.
  expect(asked()).toEqual(['ada-1', 'ada-2', 'ada-3']);

  appear({ ...ada, producer: 'ada-talks' });
  service.tell('user-pushed-ptt-button', { ...ada, room: 'harbour' });
  // Enough for one round of waiting for the speaker, 200 ms, and the 200 ms before the first
  // attempt.
  await pass(0.5);
  expect(heard()).toEqual(['ada-talks']);
  service.tell('user-released-ptt-button', { ...ada, room: 'harbour' });
  isGone('ada-talks');

  appear({ ...ada, producer: 'ada-whispers' });
  service.tell('ptt-whispering', { socket_id: 'ada', target: 'socket-1', producer_id: 'ada-whispers' });
  await pass(0.5);
  expect(heard()).toEqual(['ada-whispers']);
  service.tell('ptt-end-whispering', { socket_id: 'ada' });
  isGone('ada-whispers');

  // Two call at once, because the second call for help does not get the floor. Being in need must
  // be enough to have a voice fetched.
  for (const who of [ada, ben]) service.tell('ptt-start-sos', who);
  appear({ ...ada, producer: 'ada-calls-for-help' });
  await pass(0.5);
  expect(heard()).toEqual(['ada-calls-for-help']);
  for (const who of [ada, ben]) service.tell('ptt-end-sos', who);
  isGone('ada-calls-for-help');

  const unnamed = ['one', 'two', 'three', 'four', 'five'];
  // Without a `socket_id` nobody can be said to be restless, so all five are fetched at once,
  // however quickly they follow each other.
  for (const producerId of unnamed) service.tell('ptt-new-producer', { producerId, room: 'harbour' });
  appear(ben);
  appear({ ...ada, producer: 'ada-stays' });
  await pass(0.25);
  expect(heard()).toEqual([...unnamed, 'ben-1']);
  // With the quarter of a second before, this is more than `soonAgain`. A voice that lasts that
  // long is fetched even if its speaker stays silent.
  await pass(11);
  expect(heard()).toContain('ada-stays');
});

it('hears whoever comes after a voice whose program describes it in words that no browser reads', async () => {
  const { service, session } = await onTheChannel();
  const { rtpParameters: usual } = generateConsumerRemoteParameters({ codecMimeType: 'audio/opus' });
  // The description is made of lines, so a line break within a value would begin a line of its
  // own. Only the harmless `minptime` may be left of these.
  const parameters = { minptime: 10, useinbandfec: '1\r\nm=', 'a\n': 1 };
  const codecs = usual.codecs.map((codec) => ({ ...codec, parameters }));
  service.answers['ptt-create-consumer'] = () => ({
    id: '1',
    rtpParameters: { ...usual, codecs, rtcp: { cname: 'a b' } },
  });
  service.tell('ptt-new-producer', { producerId: 'ada-1', socket_id: 'ada', room: 'harbour' });
  await pass(1);
  const { codecs: read, rtcp } = session.stay.state.consumers.get('ada-1')?.rtpParameters ?? {};
  // This reads what the consumer was made with, and so what went on to the browser: the odd
  // parameters and the name with a space in it are gone, but the voice is there.
  expect([read?.[0]?.parameters, rtcp?.cname]).toEqual([{ minptime: 10 }, undefined]);
});

it.each<[string, (session: VoiceSession) => void]>([
  ['a channel', () => {}],
  [
    'a call',
    ({ admission }) => admission.useCallAdmission('call-token', 'wss://voice.example/rtc/signaling'),
  ],
])("fetches nobody's own voice on %s, whoever names it, and however early", async (_where, prepare) => {
  const { service, session, join } = await voiceSession();
  prepare(session);
  const usual = service.answers['ptt-create-producer'];
  // The voice is announced before the answer that gives the session its own producer, and without
  // a socket. At that moment nothing tells whose it is.
  service.answers['ptt-create-producer'] = (payload) => {
    service.tell('ptt-new-producer', { producerId: 'mine-1', room: 'harbour' });
    return usual?.(payload);
  };
  const socket_id = session.line.socket?.id;
  const mine = { producer: 'mine-1', socket_id };
  service.answers['ptt-sync-state'] = () => ({ ok: true, producers: [mine, ada] });
  await join({ existingProducers: [{ producer: 'mine-0', socket_id }] });
  // A whisper by somebody else names the own voice. That starts a fetch too, by way of
  // `focusOnProducer`.
  service.tell('ptt-whispering', { ...ada, target: socket_id, producer_id: 'mine-1' });
  await pass(60);
  expect([...session.stay.state.consumers.keys()]).toEqual(['ada-1']);
  // On a call the first attempt does not wait, so the own voice may be asked for before it is
  // known as such. Then it must be closed at the service as well: both lists, without Ada's voice,
  // have to match.
  const [asked, closed] = ['ptt-create-consumer', 'ptt-close-consumer'].map((event) =>
    service.all(event).flatMap(({ producerId }) => (producerId === 'ada-1' ? [] : producerId)),
  );
  expect(closed).toEqual(asked);
});

describe('a voice that this browser can not play', () => {
  const { rtpParameters: opus } = generateConsumerRemoteParameters({ codecMimeType: 'audio/opus' });
  const { rtpParameters: picture } = generateConsumerRemoteParameters({ codecMimeType: 'video/VP8' });
  // Changes one property of a description that is otherwise playable, so each row shows that this
  // one is enough to have the voice refused.
  const inCodec = (more: object) => ({
    ...opus,
    codecs: opus.codecs.map((codec) => ({ ...codec, ...more })),
  });

  it.each<[string, object]>([
    ['is a picture', picture],
    ['has an unknown codec', inCodec({ mimeType: 'audio/SILK' })],
    ['has another clock', inCodec({ clockRate: 16_000 })],
    ['has more channels', inCodec({ channels: 6 })],
    ['has a codec of another number', inCodec({ payloadType: 96 })],
  ])('%s: it is closed, and fetched again only when it is announced anew', async (_what, rtpParameters) => {
    const { service, asked, heard, appear } = await onTheChannel();
    const receive = vi.spyOn(FakeHandler.prototype, 'receive');
    const usual = service.answers['ptt-create-consumer'];
    service.answers['ptt-create-consumer'] = () => ({ id: '1', rtpParameters });
    // The service goes on listing the voice. Neither that nor the press below may start another
    // request, which is what `unplayable` is for.
    service.answers['ptt-sync-state'] = () => ({ ok: true, producers: [ada] });
    appear(ada);
    await pass(60);
    service.tell('user-pushed-ptt-button', ada);
    await pass(5);
    expect([asked(), service.all('ptt-close-consumer').length]).toEqual([['ada-1'], 1]);
    // The check comes before the browser is given anything, since what it refuses would stay in
    // the description.
    expect(receive).not.toHaveBeenCalled();

    if (usual) service.answers['ptt-create-consumer'] = usual;
    // A new announcement takes the id out of `unplayable`, so the voice gets another chance, this
    // time with an answer that can be played.
    appear(ada);
    await pass(1);
    expect(heard()).toEqual(['ada-1']);
  });
});

it('gives no two voices one place in the description, and the place of one that has gone to the next', async () => {
  const { service, session, asked, heard, appear } = await onTheChannel();
  // Each request takes the next one, also when the voice is then refused. Ben gets 1, Cem is
  // offered 1 as well and is refused, and his second attempt gets 2.
  const mids = ['0', '1', '1', '2', '1', '0', '3'];
  const usual = service.answers['ptt-create-consumer'];
  service.answers['ptt-create-consumer'] = (payload) => {
    const answer = readObject(usual?.(payload));
    return { ...answer, rtpParameters: { ...readObject(answer?.rtpParameters), mid: mids.shift() } };
  };
  const places = () => [...session.stay.state.consumers.values()].map(({ rtpParameters: { mid } }) => mid);
  appear(ada);
  await pass(1);
  appear(ben);
  appear({ producer: 'cem-1', socket_id: 'cem', name: 'Cem' });
  await pass(2);
  expect([asked(), places()]).toEqual([
    ['ada-1', 'ben-1', 'cem-1', 'cem-1'],
    ['0', '1', '2'],
  ]);
  service.tell('producer-closed', { producer_id: 'ben-1' });
  // The consumer that rests from `ben-1` is closed first, which frees place 1. The next answer
  // offers just that, and it is accepted.
  appear({ ...ben, producer: 'ben-2' });
  await pass(1);
  // The first place is never free again.
  service.tell('producer-closed', { producer_id: 'ada-1' });
  // Place 0 is offered again but still counts as taken, so this attempt fails and the next one
  // gets 3.
  appear({ ...ada, producer: 'ada-2' });
  await pass(2);
  expect([heard(), places()]).toEqual([
    ['cem-1', 'ben-2', 'ada-2'],
    ['2', '1', '3'],
  ]);
});

describe('a voice that does not come', () => {
  it('is asked for again, up to six times', async () => {
    const { service, asked, appear } = await onTheChannel();
    service.answers['ptt-create-consumer'] = () => ({ ok: false });
    appear(ada);
    // The waits grow by 400 ms, from 200 to 2200, which makes 7.2 seconds for six attempts,
    // besides any delay the guardrails add. The rest of the minute shows that no seventh follows.
    await pass(60);
    expect(asked()).toHaveLength(6);
  });

  it('is asked for at once after the next join, however often the service refused it before', async () => {
    const { service, heard, appear } = await onTheChannel();
    const usual = service.answers['ptt-create-consumer'];
    service.answers['ptt-create-consumer'] = () => ({ ok: false });
    appear(ada);
    await pass(3);
    if (usual) service.answers['ptt-create-consumer'] = usual;
    // Failures are recorded under a name that contains `mediaGeneration`, so the delay they earned
    // before does not hold up the first attempt after this join.
    service.letIn('harbour', { existingProducers: [ada] });
    await pass(1);
    expect(heard()).toEqual(['ada-1']);
  });

  it('is asked for again only when the service has closed what it made for it', async () => {
    const { service, asked, appear } = await onTheChannel();
    service.answers['ptt-create-consumer'] = () => ({ id: 'unusable' });
    // The service did answer the request, so the fetch waits until the closing is answered too. A
    // late closing names only the voice, and would end the consumer of the next attempt.
    service.answers['ptt-close-consumer'] = () => silence;
    appear(ada);
    await pass(3);
    expect(asked()).toHaveLength(1);
    service.held[0]?.({ ok: true });
    await pass(1);
    expect(asked()).toHaveLength(2);
  });

  it('is no sign of a poor connection when it was announced after the channel was left', async () => {
    const { service, session, appear } = await onTheChannel();
    const failed = vi.spyOn(session.guardrails, 'recordMediaFailure');
    session.joining.leaveChannel();
    appear(ada);
    await pass(60);
    // An attempt that finds no transport to receive with goes on to the next one before it asks,
    // closes or records a failure.
    expect([failed.mock.calls, service.all('ptt-close-consumer')]).toEqual([[], []]);
  });

  it('is not asked for again when it has ended', async () => {
    const { service, session, asked, appear } = await onTheChannel();
    service.answers['ptt-create-consumer'] = () => ({ error: 'stream_ended' });
    appear(ada);
    await pass(60);
    // `stream_ended` also takes the voice off the list of the room. Otherwise a later press would
    // have it fetched again.
    expect([asked(), session.stay.state.roomProducers]).toEqual([['ada-1'], []]);
  });

  it.each<[string, (all: Awaited<ReturnType<typeof onTheChannel>>) => void]>([
    ['it has ended meanwhile', ({ service }) => service.tell('producer-closed', { producer_id: 'ada-1' })],
    ['the channel was left meanwhile', ({ session }) => session.joining.leaveChannel()],
  ])('is not played when %s', async (_what, happens) => {
    const all = await onTheChannel();
    const { service, heard, appear } = all;
    const usual = service.answers['ptt-create-consumer'];
    service.answers['ptt-create-consumer'] = () => silence;
    appear(ada);
    // Past the 200 ms before the first attempt: the request is out, and its answer is held back.
    await pass(0.3);
    happens(all);
    // The answer itself is good. It is ignored because the fetch no longer finds its own mark in
    // `fetching`.
    service.held[0]?.(usual?.({ producerId: 'ada-1' }));
    await pass(60);
    expect([heard(), FakeAudio.playing.size]).toEqual([[], 0]);
  });
});

it.each(['user-pushed-ptt-button', 'ptt-start-sos'])(
  'hears whoever speaks up by %s, though the service had taken their voice away',
  async (speaksUp) => {
    const { service, heard } = await onTheChannel([ada, ben]);
    // This drops the consumers but leaves the voices in `roomProducers`, where `consumeVoicesOf`
    // finds them when somebody speaks up.
    for (const { producer } of [ada, ben]) service.tell('ptt-stop-listening', { producer_id: producer });
    await pass(1);
    expect(heard()).toEqual([]);
    service.tell(speaksUp, ada);
    await pass(0.5);
    expect(heard()).toEqual(['ada-1']);
  },
);

it('lets only the whisperer through, and nobody while the person has cut the sound off', async () => {
  const { session, service, heard, appear } = await onTheChannel([ada, ben]);
  const { output, stay } = session;
  // The spaces have to be trimmed, or the name would match no consumer.
  stay.speakers.focusOnProducer(' ada-1 ');
  appear({ producer: 'cem-1', socket_id: 'cem', name: 'Cem' });
  await pass(1);
  expect(heard()).toEqual(['ada-1']);

  const controller = AudioRouteController.instance;
  const cut = (speakerOutputMuted: boolean) => {
    Object.assign(controller, { speakerOutputMuted });
    controller.changes.next();
  };
  output.start();
  cut(true);
  // Lifts the whisper but not the cut. Once the cut is over, all three are heard, as the whisper
  // ended meanwhile.
  output.resumeAllConsumers();
  expect(heard()).toEqual([]);
  cut(false);
  session.end();
  expect(heard()).toEqual(['ada-1', 'ben-1', 'cem-1']);
  const told = service.all('ptt-listen-status').map(({ audio_muted }) => audio_muted);
  expect(told).toEqual([false, true, false]);
});

it('is silent from the first moment on for whoever has cut the sound, and heard again afterwards', async () => {
  const controller = AudioRouteController.instance;
  const cut = (speakerOutputMuted: boolean) => {
    Object.assign(controller, { speakerOutputMuted });
    controller.changes.next();
  };
  const { session, appear } = await onTheChannel([ada]);
  session.output.start();
  cut(true);
  // Forgets Ada's audio, so that only what is made for Ben during the cut is looked at.
  FakeAudio.playing.clear();
  appear(ben);
  await pass(1);
  const bens = [...FakeAudio.playing];
  expect(bens).toMatchObject([{ hasSounded: false }]);
  cut(false);
  // These are the same objects as above: the audio that was made silent is the one that sounds
  // now.
  expect(bens).toMatchObject([{ hasSounded: true, muted: false }]);
  session.end();
});

it('lets whoever calls for help through a whisper', async () => {
  const { session, service, heard } = await onTheChannel([ada, ben]);
  session.output.start();
  session.stay.speakers.focusOnProducer('ada-1');
  service.tell('ptt-start-sos', ben);
  expect(heard()).toEqual(['ada-1', 'ben-1']);
  service.tell('ptt-end-sos', ben);
  // The end of the call for help brings back the whisper, not everybody.
  expect(heard()).toEqual(['ada-1']);
  session.end();
});

it('shuts out nobody but a blocked whisperer, whosever voice they name, and not even them when they call for help', async () => {
  const { session, service, hooks, heard } = await onTheChannel([ada, ben]);
  service.tell('new-participant-joined', { socket_id: 'ben', name: 'Ben', account_id: 7 });
  hooks.isBlocked = (userId) => userId === 7;
  // Ben is blocked but names Ada's voice as his. The block follows the socket that whispers, so
  // Ada stays audible and Ben is shut out.
  service.tell('ptt-whispering', { socket_id: 'ben', target: 'socket-1', producer_id: 'ada-1' });
  expect(heard()).toEqual(['ada-1']);
  session.output.start();
  service.tell('ptt-start-sos', ben);
  expect(heard()).toEqual(['ada-1', 'ben-1']);
  service.tell('ptt-end-sos', ben);
  expect(heard()).toEqual(['ada-1']);
  session.end();
});

it.each([
  ['they speak to all', { socket_id: 'ben', name: 'Ben' }],
  ['somebody does whom the service does not name', {}],
])('lets no last words of an unwanted whisper through, until %s', async (_when, speaker) => {
  const { service, session, hooks, heard } = await onTheChannel([ada, ben]);
  service.tell('new-participant-joined', { socket_id: 'ben', name: 'Ben', account_id: 7 });
  hooks.isBlocked = (userId) => userId === 7;
  // Twice, because the block must take hold again after it was lifted.
  for (const _whisper of [1, 2]) {
    service.tell('ptt-whispering', { socket_id: 'ben', target: 'socket-1', producer_id: 'ben-1' });
    service.tell('ptt-end-whispering', { socket_id: 'ben', target: 'socket-1' });
    session.stay.whispers.applyWhisperFromState({ ok: true });
    // Somebody else speaking is no reason to let Ben through. Only his own press is, or one
    // without a name, which could be his.
    service.tell('user-pushed-ptt-button', { socket_id: 'ada', name: 'Ada' });
    expect(heard()).toEqual(['ada-1']);
    service.tell('user-pushed-ptt-button', speaker);
    expect(heard()).toEqual(['ada-1', 'ben-1']);
  }
});

it('silences the others for a whisper only while its voice is there', async () => {
  const { service, heard, appear } = await onTheChannel([ben]);
  service.tell('ptt-whispering', { socket_id: 'ada', target: 'socket-1', producer_id: 'ada-1' });
  // Ada's voice is not there yet, so Ben must not be silenced for it. The whisper itself has it
  // fetched, without any announcement.
  expect(heard()).toEqual(['ben-1']);
  await pass(1);
  expect(heard()).toEqual(['ada-1']);

  // The whisperer's microphone is replaced.
  service.tell('producer-closed', { producer_id: 'ada-1' });
  expect(heard()).toEqual(['ben-1']);
  appear({ ...ada, producer: 'ada-2' });
  await pass(1);
  expect(heard()).toContain('ada-2');
});

it.each<[string, (all: Awaited<ReturnType<typeof onTheChannel>>) => void]>([
  ['they whisper to', ({ session }) => session.stay.whispers.pttWhispering('ada')],
  [
    'whispers to them',
    ({ service }) =>
      service.tell('ptt-whispering', { socket_id: 'ada', target: 'socket-1', producer_id: 'ada-1' }),
  ],
])('goes on hearing whoever %s, and nobody else, over another microphone', async (_who, begin) => {
  const all = await onTheChannel([ada, ben]);
  const { service, heard, appear } = all;
  begin(all);
  expect(heard()).toEqual(['ada-1']);
  service.tell('producer-closed', { producer_id: 'ada-1' });
  // The id is new and the socket is the same: the focus has to follow the person, not the voice.
  appear({ ...ada, producer: 'ada-2' });
  await pass(1);
  expect(heard()).toEqual(['ada-2']);
});

it('hears the answer to a whisper also when that voice comes only then', async () => {
  const { session, heard, appear } = await onTheChannel([ben]);
  session.stay.whispers.pttWhispering('ada');
  // Unlike a whisper to this person, one that they begin silences the others at once, even while
  // the voice of the one they whisper to is missing.
  expect(heard()).toEqual([]);
  appear(ada);
  await pass(1);
  expect(heard()).toEqual(['ada-1']);
});

it('plays the voices as loud as wanted, those that come later too', async () => {
  const { session, appear } = await onTheChannel([ada]);
  await session.output.setVoicesVolume(0.3);
  appear(ben);
  await pass(1);
  expect([...FakeAudio.playing].map(({ volume }) => volume)).toEqual([0.3, 0.3]);
});

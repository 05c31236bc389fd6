/*
 * Plays the others' voices through a whole session against a service that the test controls. A
 * case joins, has the service announce or close producers, moves the fake clock on, and compares
 * who is heard with how many audio elements hold a stream. To make a voice fail or come late, it
 * replaces the answer to `ptt-create-consumer`.
 */
import { describe, expect, it } from 'vitest';
import { silence } from '../../channel/session/SessionInTest.ts';
import { AudioRouteController } from '../AudioRouteController.ts';
import { FakeAudio, pass, voiceInTest, voiceSession } from './VoiceInTest.ts';

voiceInTest();

const ada = { producer: 'ada-1', socket_id: 'ada', name: 'Ada' };
const ben = { producer: 'ben-1', socket_id: 'ben', name: 'Ben' };

async function onTheChannel(existingProducers: readonly object[] = []) {
  const all = await voiceSession();
  const { service, session } = all;
  await all.join({ existingProducers });
  return {
    ...all,
    // A consumer may stay while its track is disabled; such a voice is there, but not heard.
    heard: () => [...session.state.consumers].filter(([, { track }]) => track.enabled).map(([id]) => id),
    asked: () => service.all('ptt-create-consumer').map(({ producerId }) => producerId),
    appear: ({ producer, ...more }: typeof ada) =>
      service.tell('ptt-new-producer', { ...more, producerId: producer, room: 'harbour' }),
  };
}

it('plays whoever is here, and whoever comes, for as long as they are', async () => {
  const { service, heard, appear, session } = await onTheChannel([ada]);
  appear(ben);
  // The same voice announced twice must not play twice, hence two elements below and not three.
  appear(ben);
  await pass(1);
  expect([heard(), FakeAudio.playing.size]).toEqual([['ada-1', 'ben-1'], 2]);

  service.tell('producer-closed', { producer_id: 'ada-1' });
  expect([heard(), FakeAudio.playing.size]).toEqual([['ben-1'], 1]);
  session.joining.leaveChannel();
  expect([heard(), FakeAudio.playing.size]).toEqual([[], 0]);
});

describe('a voice that does not come', () => {
  it('is asked for again, up to six times', async () => {
    const { service, asked, appear } = await onTheChannel();
    service.answers['ptt-create-consumer'] = () => ({ ok: false });
    appear(ada);
    // A minute leaves room for a seventh request, which would show if the trying did not end.
    await pass(60);
    expect(asked()).toHaveLength(6);
  });

  it('is not asked for again when it has ended', async () => {
    const { service, session, asked, appear } = await onTheChannel();
    // Unlike `ok: false`, this answer is final: one request, and the producer is forgotten.
    service.answers['ptt-create-consumer'] = () => ({ error: 'stream_ended' });
    appear(ada);
    await pass(60);
    expect([asked(), session.state.roomProducers]).toEqual([['ada-1'], []]);
  });

  it.each<[string, (all: Awaited<ReturnType<typeof onTheChannel>>) => void]>([
    ['it has ended meanwhile', ({ service }) => service.tell('producer-closed', { producer_id: 'ada-1' })],
    ['the channel was left meanwhile', ({ session }) => session.joining.leaveChannel()],
  ])('is not played when %s', async (_what, happens) => {
    const all = await onTheChannel();
    const { service, heard, appear } = all;
    const usual = service.answers['ptt-create-consumer'];
    // The request stays open in `service.held`, so the case can answer it after the voice or the
    // channel has gone.
    service.answers['ptt-create-consumer'] = () => silence;
    appear(ada);
    await pass(0.3);
    happens(all);
    // A good answer, but too late: it must not start a voice that nobody would stop.
    service.held[0]?.(usual?.({ producerId: 'ada-1' }));
    await pass(60);
    expect([heard(), FakeAudio.playing.size]).toEqual([[], 0]);
  });
});

it('lets only the whisperer through, and nobody while the person has cut the sound off', async () => {
  const { session, service, heard, appear } = await onTheChannel([ada, ben]);
  const { speakers, output } = session;
  // The blanks around the id are on purpose: it has to match `ada-1` all the same.
  speakers.focusOnProducer(' ada-1 ');
  // Cem comes during the whisper, so he must begin silent and be heard only once it is over.
  appear({ producer: 'cem-1', socket_id: 'cem', name: 'Cem' });
  await pass(1);
  expect(heard()).toEqual(['ada-1']);

  const controller = AudioRouteController.instance;
  // Sets the field and announces the change by hand, without going through the controller's own
  // method.
  const cut = (speakerOutputMuted: boolean) => {
    Object.assign(controller, { speakerOutputMuted });
    controller.changes.next();
  };
  output.start();
  cut(true);
  // The whisper ends while the sound is cut off. That must open nothing now, yet all three are
  // heard once the cut ends.
  output.resumeAllConsumers();
  expect(heard()).toEqual([]);
  cut(false);
  output.dispose();
  expect(heard()).toEqual(['ada-1', 'ben-1', 'cem-1']);
  const told = service.all('ptt-listen-status').map(({ audio_muted }) => audio_muted);
  expect(told).toEqual([false, true, false]);
});

it('plays the voices as loud as wanted, those that come later too', async () => {
  const { session, appear } = await onTheChannel([ada]);
  // Ada is playing already and Ben is not here yet, so the volume has to be applied at once and
  // remembered as well.
  await session.output.setVoicesVolume(0.3);
  appear(ben);
  await pass(1);
  expect([...FakeAudio.playing].map(({ volume }) => volume)).toEqual([0.3, 0.3]);
});

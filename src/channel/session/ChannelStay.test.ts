/*
 * Sends one person through several channels in a row on a single voice session and checks that
 * nothing of one channel holds back or shows up on the next. The helper puts them on 'harbour' and
 * hands back `goTo`, which leaves before it joins, and `asked`, which counts requests by room.
 * `session.stay` has to be read afresh after each move, since every channel gets its own stay.
 */
import { expect, it } from 'vitest';
import { becomes, pass, voiceInTest, voiceSession } from '../sound/VoiceInTest.fixture.ts';

const device = voiceInTest();

async function somebody() {
  const all = await voiceSession();
  const { service, session, store } = all;
  const goTo = async (room: string) => {
    session.joining.leaveChannel();
    await store.removeKey('room_name');
    await session.joining.joinRoom(room, 'Kim');
    await pass(1);
  };
  await goTo('harbour');
  return {
    ...all,
    goTo,
    /** How often the service was asked for something on a channel. */
    asked: (event: string, about: string) => service.all(event).filter(({ room }) => room === about).length,
  };
}
type Here = Awaited<ReturnType<typeof somebody>>;

it.each<[string, (here: Here) => unknown]>([
  [
    'a way of the sound that breaks',
    ({ session: { stay } }) => stay.state.sendTransport && becomes(stay.state.sendTransport, 'failed'),
  ],
  [
    'a sound that the service has lost',
    ({ service }) => service.tell('ptt-error', { code: 'not_here', rejoin_required: true }),
  ],
])('%s is made anew at once, whatever has just been mended on the channel before', async (_what, breaks) => {
  const here = await somebody();
  await breaks(here);
  await pass(2);
  // One request comes from going there and one from the mending. On 'gate' a brake carried over
  // from 'harbour' would leave it at 1.
  expect(here.asked('ptt-join-request', 'harbour')).toBe(2);
  await here.goTo('gate');
  await breaks(here);
  await pass(2);
  expect(here.asked('ptt-join-request', 'gate')).toBe(2);
});

// 'harbour' was asked about only a second earlier, less than the three seconds kept between
// questions. That gap is counted per stay, so 'gate' starts without one.
it('asks how a channel stands as soon as it is joined, however lately another one was', async () => {
  const { goTo, asked } = await somebody();
  await goTo('gate');
  expect(asked('ptt-sync-state', 'gate')).toBe(1);
});

it('knows nothing of the people on the channel before, however late the service tells of them', async () => {
  const { service, session } = await somebody();
  session.joining.leaveChannel();
  const ada = { socket_id: 'ada', name: 'Ada', room: 'harbour' };
  // These arrive between two channels, when the person has left 'harbour' and not yet joined
  // 'gate'.
  service.tell('new-participant-joined', ada);
  service.tell('user-location', { ...ada, location: { latitude: 60, longitude: 5 } });
  service.tell('ptt-start-sos', ada);
  await session.joining.joinRoom('gate', 'Kim');
  await pass(1);
  const { participants, locations, activeSos } = session.stay.state;
  expect([participants, locations, activeSos]).toEqual([[], [], []]);
});

it('opens a microphone anew that was unplugged, also right after the same on the channel before', async () => {
  const { goTo, session, isHeard } = await somebody();
  // The second unplugging follows about two seconds after the first, on another channel.
  for (const room of ['gate', 'yard']) {
    await goTo(room);
    session.stay.microphone.startRecord();
    device.microphones.at(-1)?.unplug();
    await pass(1);
    expect(isHeard()).toBe(true);
  }
});

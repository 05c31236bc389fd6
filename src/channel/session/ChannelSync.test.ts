/*
 * Holds the questions about a channel's state against a service whose answers each test can
 * replace, silence included. A person joins with two voices there, time is moved on by seconds,
 * and `reasons` shows which questions really went out, in order. The tests cover when a question
 * is held back, what its answer changes here, and how a private text uses a later answer as proof
 * that it arrived.
 */
import { describe, expect, it } from 'vitest';
import { pass, voiceInTest, voiceSession } from '../sound/VoiceInTest.fixture.ts';
import { planChannelSubscriptions } from './ChannelSync.ts';
import { silence } from './SessionInTest.fixture.ts';

voiceInTest();

/**
 * Ada has a name and Ben below has none, so the tests can see whether a name known from joining
 * survives a later answer.
 */
const ada = { producer: 'ada-1', socket_id: 'ada', name: 'Ada' };

async function onTheChannel() {
  const all = await voiceSession();
  const { service, session } = all;
  await all.join({ existingProducers: [ada, { producer: 'ben-1', socket_id: 'ben' }] });
  return {
    ...all,
    reasons: () => service.all('ptt-sync-state').map(({ reason }) => reason),
    voices: () => session.stay.state.roomProducers.map(({ producerId, name }) => [producerId, name]),
  };
}

it('asks once at a time, every twenty seconds, until the channel is left', async () => {
  const { service, session, reasons } = await onTheChannel();
  expect(reasons()).toEqual(['joined']);
  // Less than three seconds after 'joined' nothing new is sent; the call just waits for the
  // question before it.
  await session.stay.sync.syncChannelState('resumed');
  expect(reasons()).toEqual(['joined']);
  service.answers['ptt-sync-state'] = () => silence;
  await pass(4);
  void session.stay.sync.syncChannelState('resumed');
  await pass(4);
  // The gap of three seconds is over by now, but 'resumed' is still unanswered, and one open
  // question holds back the next.
  void session.stay.sync.syncChannelState('no_stream');
  expect(reasons()).toEqual(['joined', 'resumed']);
  // The timer ticks at about 20 and 40 seconds. Both ticks can ask, because a question that gets
  // no answer is given up before the next tick.
  await pass(40);
  expect(reasons()).toEqual(['joined', 'resumed', 'periodic', 'periodic']);
  // Three more ticks would fall into the next sixty seconds. Leaving empties the current room, and
  // a tick that finds none asks nothing.
  session.joining.leaveChannel();
  await pass(60);
  expect(reasons()).toHaveLength(4);
});

it('asks after a break, though a question from before it is still open', async () => {
  const { service, session, reasons } = await onTheChannel();
  await pass(4);
  service.answers['ptt-sync-state'] = () => silence;
  // An open question holds back only others of its own media generation, so this one does not
  // stand in the way of the 'joined' after the break.
  void session.stay.sync.syncChannelState('voice_not_arriving');
  await pass(4);
  service.breakConnection();
  await pass(4);
  expect(reasons()).toEqual(['joined', 'voice_not_arriving', 'joined']);
});

describe('a private text, which the service does not answer,', () => {
  type Channel = Awaited<ReturnType<typeof onTheChannel>>;
  it.each<[string, boolean | null, (channel: Channel) => unknown]>([
    ['has arrived once the service has answered what came after it', true, () => {}],
    [
      'may be lost on a dead line',
      null,
      ({ service }) => (service.answers['ptt-sync-state'] = () => silence),
    ],
    [
      'may be lost where the service has lost the session',
      null,
      ({ service }) => (service.answers['ptt-sync-state'] = () => ({ ok: false, rejoin_required: true })),
    ],
    [
      'may be lost where the line broke, however soon it is back',
      null,
      ({ service }) => service.breakConnection(),
    ],
    ['leaves whoever has moved on in peace', true, ({ session }) => session.joining.leaveChannel()],
  ])('%s', async (_what, expected, happens) => {
    const channel = await onTheChannel();
    const sending = channel.session.stay.messages.privateMessage('Hello', 'ada');
    // The text is already out: `privateMessage` runs up to its first wait at once. What happens
    // here therefore only touches the question that follows it.
    happens(channel);
    await pass(20);
    // A promise still pending after twenty seconds shows up as 'no answer' instead of hanging the
    // test.
    expect(await Promise.race([sending, 'no answer'])).toBe(expected);
  });

  it('asks for no more than one question in three seconds, however many are written', async () => {
    const { session, reasons } = await onTheChannel();
    const sending: Promise<boolean | null>[] = [];
    // Forty texts half a second apart take 20 seconds, and the wait after them makes it 23. At one
    // question in three seconds that is 'joined' and seven or eight more, as texts written in the
    // same gap share the next answer.
    for (let each = 0; each < 40; each++) {
      sending.push(session.stay.messages.privateMessage(`${each}`, 'ada'));
      await pass(0.5);
    }
    await pass(3);
    expect(new Set(await Promise.all(sending))).toEqual(new Set([true]));
    expect(reasons().length).toBeLessThanOrEqual(9);
  });
});

it('brings the voices and the floor in line with what the service says', async () => {
  const { service, session, voices } = await onTheChannel();
  await pass(5);
  // Only two of the four entries count: 'cem-1' once trimmed, and Ada. The one without a producer
  // and the plain string are skipped, and the priority arrives as text but is kept as a number.
  service.answers['ptt-sync-state'] = () => ({
    ok: true,
    producers: [{ producer: ' cem-1 ', socket_id: 'cem' }, { socket_id: 'nobody' }, 'nonsense', ada],
    floor_holder: { socket_id: 'cem', name: 'Cem', priority: '205' },
  });
  await session.stay.sync.syncChannelState('resumed');
  await pass(1);
  // Ben is dropped because the answer does not list him. The order is that of the answer.
  expect(voices()).toEqual([
    ['cem-1', null],
    ['ada-1', 'Ada'],
  ]);
  expect([...session.stay.state.consumers.keys()].sort()).toEqual(['ada-1', 'cem-1']);
  const busy = { status: 'busy', name: 'Cem', holderPriority: 205 };
  expect(session.stay.state.currentFloorState).toMatchObject(busy);

  // Without a list of producers the answer changes nothing, so the floor stays busy. An empty
  // list, as further down, does count: it drops every voice and frees the floor.
  service.answers['ptt-sync-state'] = () => ({ ok: true });
  await pass(20);
  expect(session.stay.state.currentFloorState).toMatchObject(busy);
  service.answers['ptt-sync-state'] = () => ({ ok: true, producers: [] });
  await pass(20);
  expect([voices(), session.stay.state.currentFloorState.status]).toEqual([[], 'idle']);
});

it('joins anew when the service has lost the session', async () => {
  const { service } = await onTheChannel();
  service.answers['ptt-sync-state'] = () => ({ ok: false, rejoin_required: true });
  // Just past the first tick at twenty seconds, whose answer sets off the second join request.
  await pass(21);
  expect(service.all('ptt-join-request')).toHaveLength(2);
});

it('plans what to fetch and what to let go', () => {
  // 'b' is on both sides once trimmed, so it is left alone; the empty id is ignored.
  expect(planChannelSubscriptions(['a', ' b '], ['b', 'c', ''])).toEqual({ toConsume: ['c'], toDrop: ['a'] });
});

/*
 * Drives a voice session against a service whose answers each test can replace, and breaks its
 * media transports by hand to see when the sound is made anew. A test joins, changes an answer or
 * moves a transport with `becomes`, and lets time go by with `pass`, counted in seconds. The
 * outcome is read from the number of join requests, the lifecycle phase and what the event streams
 * told. The first join counts too, so one request means that nothing was made anew.
 */
import { Device } from 'mediasoup-client';
import { describe, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { sosInWords } from '../../talk/sos/sosInWords.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { becomes, pass, voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

const device = voiceInTest();

it('keeps the ways around firewalls that it knows until the server names others', async () => {
  const { session, join } = await voiceSession();
  const create = vi.spyOn(Device.prototype, 'createSendTransport');
  const relay = { urls: 'turn:relay.example', username: 'kim', credential: 'secret' };
  // Only the first join names a usable server, next to an entry without `urls`. The empty list and
  // the plain string after it must not wipe out that relay, so three transports get the same
  // single entry, its `urls` turned from a string into an array.
  for (const iceServers of [[relay, { username: 'nobody' }], [{ urls: [] }], 'nonsense']) {
    await join({ iceServers });
    session.joining.leaveChannel();
  }
  const used = create.mock.calls.map(([{ iceServers }]) => iceServers);
  expect(used).toEqual(Array(3).fill([{ ...relay, urls: [relay.urls] }]));
});

describe('a way that breaks', () => {
  async function onTheChannel() {
    const all = await voiceSession();
    await all.join();
    // Subscribed after the join, so the list holds what the break causes and not what joining
    // told.
    const floors: (string | null)[] = [];
    all.events.floorControl.subscribe(({ reasonCode }) => floors.push(reasonCode));
    return { ...all, floors, joins: () => all.service.all('ptt-join-request').length };
  }

  it('may come back by itself', async () => {
    const { session, joins } = await onTheChannel();
    const { sendTransport } = session.stay.state;
    if (sendTransport) becomes(sendTransport, 'disconnected');
    // Five seconds stay below the six after which a disconnected way is given up, as the table
    // further down has it. The 30 seconds afterwards show that no rejoin is still pending.
    await pass(5);
    if (sendTransport) becomes(sendTransport, 'connected');
    await pass(30);
    expect(joins()).toBe(1);
  });

  it('is made anew at once when the service has lost the sound and told nobody', async () => {
    const { session, service, joins } = await onTheChannel();
    await pass(4);
    // With this answer the rejoin comes within one second, not after the six that a mere
    // disconnection is given.
    service.answers['ptt-sync-state'] = () => ({ ok: false, rejoin_required: true });
    const { sendTransport, recvTransport } = session.stay.state;
    for (const transport of [sendTransport, recvTransport]) if (transport) becomes(transport, 'disconnected');
    await pass(1);
    expect([joins(), session.stay.lifecycle.phase]).toEqual([2, 'ready']);
  });

  // The number is how many seconds pass before the break is told: a disconnected way gets six to
  // recover, a failed one none.
  it.each([
    ['disconnected', 6],
    ['failed', 0],
  ] as const)('is made anew when it stays %s', async (state, after) => {
    const { session, floors, joins, service } = await onTheChannel();
    const { sendTransport, recvTransport } = session.stay.state;
    if (sendTransport) becomes(sendTransport, state);
    if (recvTransport) becomes(recvTransport, state);
    await pass(after + 0.1);
    // Both transports break, yet the reason is told once and a single new join follows.
    expect(floors).toEqual([`media_transport_${state}`]);
    await pass(5);
    expect([joins(), service.connects.length, session.stay.lifecycle.phase]).toEqual([2, 2, 'ready']);
  });

  it('is made anew again when the next one breaks at once, but not before 20 seconds are over', async () => {
    const { session, joins } = await onTheChannel();
    // Reads the transport at each call, because the rejoin puts a new one in its place and
    // breaking the old one again would prove nothing.
    const breaks = () =>
      session.stay.state.sendTransport && becomes(session.stay.state.sendTransport, 'failed');
    breaks();
    await pass(10);
    breaks();
    // 10 + 9 = 19 seconds after the first break there are still two joins. Five more make 24, and
    // the third has been sent.
    await pass(9);
    expect(joins()).toBe(2);
    await pass(5);
    expect(joins()).toBe(3);
  });

  it('ends a whisper with a word, also when it is not made anew at once', async () => {
    const { session, events } = await onTheChannel();
    const error = vi.spyOn(AppNotifications.instance, 'error').mockReturnValue();
    // The second break comes 9.1 seconds after the first (0.1 + 8 + 1), too early for another
    // rejoin. The whisper must end all the same, and the mock keeps its calls, so one message is
    // expected in the first turn and two in the second.
    for (const times of [1, 2]) {
      session.stay.whispers.pttWhispering('ada');
      await pass(1);
      expect(events.whisperingTo.value).toBe('ada');
      if (session.stay.state.sendTransport) becomes(session.stay.state.sendTransport, 'failed');
      await pass(0.1);
      expect(events.whisperingTo.value).toBeNull();
      expect(error.mock.calls.map(([words]) => words)).toEqual(
        Array(times).fill('Your voice does not go out.'),
      );
      await pass(8);
    }
  });

  it('is nothing to the next channel', async () => {
    const { session, join, joins } = await onTheChannel();
    const { sendTransport } = session.stay.state;
    if (sendTransport) becomes(sendTransport, 'disconnected');
    session.joining.leaveChannel();
    await join();
    await pass(30);
    // Both joins are the test's own. A wait left over from the old transport would have added a
    // third within the 30 seconds.
    expect(joins()).toBe(2);
  });
});

it('joins anew when the service does not connect the sound', async () => {
  const { service, session, join } = await voiceSession();
  const usual = service.answers['ptt-connect-transport'];
  // Fails once only: it puts the usual answer back before it refuses, so the second join can
  // succeed.
  service.answers['ptt-connect-transport'] = () => {
    if (usual) service.answers['ptt-connect-transport'] = usual;
    return { ok: false };
  };
  await join();
  await pass(10);
  expect(service.all('ptt-join-request')).toHaveLength(2);
  // Without a producer this would be `undefined`, so `false` proves both that there is one and
  // that it is open.
  expect([session.stay.lifecycle.phase, session.stay.state.producer?.closed]).toEqual(['ready', false]);
});

it('lets people talk over a network that is slow to bring them the others', async () => {
  const { service, session, events, join } = await voiceSession();
  service.answers['ptt-connect-transport'] = ({ transportId }) => {
    const { sendTransport: mine } = session.stay.state;
    // Only the sending transport gets connected, and in a microtask, so that the answer is
    // returned before the state changes. The receiving one stays at `connecting`, which must not
    // keep the voice from counting as open.
    if (mine && mine.id === transportId) queueMicrotask(() => becomes(mine, 'connected'));
    return { result: true };
  };
  await join({ existingProducers: [{ producer: 'ada-1', socket_id: 'ada' }] });
  await pass(10);
  const { recvTransport } = session.stay.state;
  expect([recvTransport?.connectionState, events.voiceWay.value]).toEqual(['connecting', 'open']);
});

it('leaves nothing running after a call', async () => {
  const { session, join, isHeard } = await voiceSession();
  session.admission.useCallAdmission('call-token', 'wss://voice.example/rtc/signaling');
  await join();
  session.stay.microphone.startRecord();
  expect(isHeard()).toBe(true);
  session.joining.disconnect();
  // Timers that run out by themselves have done so after 30 seconds. What is still counted then
  // would be one that repeats or is set anew.
  await pass(30);
  expect([device.openMicrophones(), vi.getTimerCount()]).toEqual([0, 0]);
});

// In the first case the service turns down the producer. In the second it accepts the connection,
// but the transport never gets connected until the test does it by hand.
it.each([
  ['refused', 'ptt-create-producer', { ok: false }],
  ['blocked', 'ptt-connect-transport', { result: true }],
] as const)(
  'while the voice is %s a talk ends, and a call for help goes on and says so',
  async (way, event, answer) => {
    const { session, service, events, store, join } = await voiceSession();
    const channels = [
      {
        channel_id: 'harbour',
        name: 'Harbour',
        permissions: { can_listen: true, can_speak: true, can_send_sos: true },
      },
    ];
    await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
    // A copy, since the next line changes the object itself and a plain reference would change
    // along with it.
    const before = { ...service.answers };
    service.answers[event] = () => answer;
    await join();
    // Empty strings make `push` fall back on the room and name of the line.
    await session.stay.floor.push('', '');
    await pass(6);
    expect([events.voiceWay.value, session.stay.microphone.wantsToBeHeard]).toEqual([way, false]);
    const count = (what: string) => service.all(`user-${what}-ptt-button`).length;
    // Compares the two counts instead of fixing a number: however often the floor was asked for,
    // it was given back as often.
    expect(count('released')).toBe(count('pushed'));

    // A function, because `voiceWay` has to be read anew before and after the way opens. The other
    // fields stay fixed, so only the voice can change the title.
    const says = () =>
      sosInWords(
        { kind: 'live' },
        {
          channelLink: 'onTheChannel',
          voiceWay: events.voiceWay.value,
          isAnotherOn: false,
          isAlone: false,
          isOnTheAir: true,
        },
      );
    await session.sos.sosStart();
    expect([session.sos.takesTheMicrophone, says()?.title]).toEqual([true, 'No voice goes out']);
    service.answers = before;
    if (session.stay.state.sendTransport) becomes(session.stay.state.sendTransport, 'connected');
    await pass(4);
    expect([session.stay.microphone.wantsToBeHeard, says()?.title]).toEqual([true, 'Speak Now']);
  },
);

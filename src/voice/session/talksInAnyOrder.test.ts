/*
 * Throws random happenings at a session, one seeded run after another, and checks that no talk
 * outlives its press. `somebody` builds a service that answers late, loses answers or refuses, and
 * gives a table of things that can happen. Each run takes twenty steps, lets everything settle,
 * then makes the surroundings work again and demands that a press is heard. Failures are gathered
 * by reason and seed, and judged once at the end. All waiting is on the fake clock, so
 * `voiceInTest` has to come first.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { TalkPresses } from '../../channel/bloc/TalkPresses.ts';
import { noSocketRepository } from '../../channel/SocketRepository.ts';
import { silence } from '../../channel/session/SessionInTest.ts';
import { AudioRouteController } from '../AudioRouteController.ts';
import { becomes, pass, voiceInTest, voiceSession } from './VoiceInTest.ts';

let device: ReturnType<typeof voiceInTest>;

beforeEach(() => {
  device = voiceInTest();
  const usual = device.getUserMedia.getMockImplementation();
  // Kept because `somebody` replaces the microphone's implementation for each seed, and still
  // needs this one to open a track.
  Object.assign(device, { usual });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** The same numbers for the same seed, from 0 to 1. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    // `| 0` and `Math.imul` keep the numbers within 32 bits, so a seed gives the same sequence
    // each time.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // `>>> 0` makes the number unsigned; divided by 2 ** 32 it can be 0 but never quite 1, so an
    // index made from it stays inside its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

async function somebody(random: () => number) {
  const all = await voiceSession();
  const { service, session, events, store } = all;
  // With four choices, 0.5 gives index 2. A choice that is named twice comes twice as often.
  const oneOf = <T>(...choices: T[]): T => choices[Math.floor(random() * choices.length)] as T;

  /** Who has the floor by what the service knows: the press that it was granted for, or another member. */
  let holder: string | null = null;
  // Remembers on which socket each press got the floor, since a floor from an earlier connection
  // no longer counts.
  const socketOf = new Map<string, unknown>();
  const now = () => service.sockets.at(-1);
  let talks = 0;
  let calls = { push: 0, release: 0 };

  const answerLater = (answer: () => unknown) => {
    // Read before `silence` is returned: it is the place that this request is about to take in
    // `service.held`.
    const place = service.held.length;
    const connection = service.sockets.length;
    const isLost = random() < 0.1;
    // An answer that is lost was given all the same.
    setTimeout(
      () => {
        // After a new connection the socket count differs. Then the answer is dropped and never
        // worked out, so it changes nothing in `holder` either.
        if (connection !== service.sockets.length || !session.state.isConnected) return;
        const said = answer();
        if (!isLost) service.held[place]?.(said);
      },
      isLost ? 0 : oneOf(0, 1, 5, 40, 300, 2000, 12_000),
    );
    return silence;
  };
  service.answers['user-pushed-ptt-button'] = ({ request_id }) =>
    answerLater(() => {
      // While Ada speaks, only about half the presses meet a busy floor; the others go on and may
      // take it from her.
      if (holder === 'ada' && random() < 0.5) return { status: 'busy', socket_id: 'ada', name: 'Ada' };
      if (random() < 0.1) return { status: 'denied', reason_code: 'ptt_not_allowed' };
      // The floor goes by the id of the press, which is what a release is compared with.
      holder = String(request_id);
      socketOf.set(holder, now());
      return { status: 'granted', floor_id: holder, floor_generation: ++talks };
    });
  service.answers['user-released-ptt-button'] = ({ request_id }) => {
    // A release works at once and only its answer is late. A press whose grant takes 300 ms,
    // released after 10 ms, gets `idle` here, and the grant still takes the floor afterwards.
    const isMine = holder === request_id;
    if (isMine) holder = null;
    const answer = { status: isMine ? 'released' : 'idle' };
    return answerLater(() => answer);
  };
  service.answers['ptt-whispering'] = () => answerLater(() => ({ ok: random() < 0.7 }));
  service.answers['ptt-start-sos'] = () => answerLater(() => ({ status: oneOf('granted', 'granted', 'denied') }));
  service.answers['ptt-end-sos'] = () => answerLater(() => ({ status: 'ended' }));
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true, can_whisper: true };
  const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }, { channel_id: 'kitchen', name: 'Kitchen', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
  service.answers['ptt-leave-channel'] = () => {
    // Leaving gives up this person's floor, but not Ada's.
    if (holder !== 'ada') holder = null;
    return { ok: true };
  };

  // Counts presses and releases on their way to the session, so that they can be compared at the
  // end.
  const presses = new TalkPresses(
    {
      ...noSocketRepository,
      push: (room, name) => {
        calls.push += 1;
        return session.floor.push(room, name);
      },
      release: (room, name) => {
        calls.release += 1;
        return session.floor.release(room, name);
      },
      stopRecord: () => session.microphone.stopRecord(),
      // A getter, so that each look sees how the SOS stands at that moment.
      get isHeardForSos() { return session.sos.isHeard; },
    } as never,
    store,
  );
  // Closes the circle: what the session says of the floor goes back to the presses, and a joined
  // room starts them over.
  events.floorControl.subscribe((floor) => presses.floorChanged(floor));
  events.joinedRoom.subscribe(() => presses.startOver());

  let isDown = false;
  // Uses the same counter as the grants, so a later talk has a higher generation whoever speaks.
  const ada = () => ({ socket_id: 'ada', name: 'Ada', priority: 305, floor_generation: ++talks });
  const happenings = {
    down() {
      // Tells what the finger does, apart from what the presses make of it; the checks for being
      // heard rely on it.
      isDown = true;
      presses.start(oneOf('ui', 'hardware'));
    },
    up() {
      isDown = false;
      presses.stop('ui');
    },
    cutIn() {
      if (!session.state.isConnected) return;
      const had = holder;
      holder = 'ada';
      const speaker = ada();
      // Only somebody who loses the floor is told that it was taken; with nobody or Ada herself on
      // it, the push alone is sent.
      if (had && had !== 'ada') service.tell('ptt-floor-taken', speaker);
      service.tell('user-pushed-ptt-button', speaker);
    },
    adaStops() {
      if (!session.state.isConnected || holder !== 'ada') return;
      holder = null;
      service.tell('user-released-ptt-button', ada());
    },
    rightLost() {
      if (!session.state.isConnected) return;
      if (holder !== 'ada') holder = null;
      service.tell('ptt-floor-denied', { reason_code: 'ptt_not_allowed' });
    },
    breaks() {
      if (!session.state.isConnected) return;
      // The service frees the floor of a person whose connection breaks, while Ada keeps hers.
      if (holder !== 'ada') holder = null;
      service.breakConnection();
    },
    leaves() {
      presses.startOver();
      void store.removeKey('room_name');
      session.joining.leaveChannel();
    },
    async joins() {
      if (!session.state.isConnected) return;
      presses.startOver();
      void session.joining.joinRoom(oneOf('harbour', 'kitchen'), 'Kim');
    },
    soundLost: () => session.state.isConnected && service.tell('ptt-error', { rejoin_required: true }),
    streamLost: () =>
      session.state.isConnected && service.tell('ptt-error', { rejoin_required: true, code: 'no_stream' }),
    unplugged: () => device.microphones.at(-1)?.stop(),
    routeChanges: () => {
      // Makes any capture that was opened before belong to an older route.
      AudioRouteController.instance.routeGeneration += 1;
    },
    mayNot: () => void device.status.mockImplementation(async () => slowly('denied' as const)),
    may: () => void device.status.mockImplementation(async () => slowly('granted' as const)),
    transport() {
      const { sendTransport, recvTransport } = session.state;
      const one = oneOf(sendTransport, recvTransport);
      // There may be no transport yet; then nothing happens.
      if (one) becomes(one, oneOf('disconnected', 'connected', 'failed'));
    },
    whispers: () => session.whispers.pttWhispering(oneOf('ada', 'ben')),
    whispersNoMore: () => session.whispers.endPttWhispering(),
    whisperEnded: () =>
      session.state.isConnected && service.tell('ptt-end-whispering', { socket_id: session.state.socket?.id }),
    sos: () => { presses.end(); void session.sos.sosStart(); },
    sosEnds: () => void session.sos.sosEnd(),
    adaSos: () => session.state.isConnected && service.tell('ptt-start-sos', { room: 'harbour', name: 'Ada', socket_id: 'ada', request_id: 's' }),
    adaSosEnds: () => session.state.isConnected && service.tell('ptt-end-sos', { room: 'harbour', name: 'Ada', socket_id: 'ada', request_id: 's' }),
    async looks() {
      await session.rebuilding.ensureChannelSession();
    },
  };
  const slowly = async <T>(value: T): Promise<T> => {
    // In seconds. Two of the six choices are 0, which sets no timer at all.
    const time = oneOf(0, 0, 1, 300, 5000, 20000);
    if (time) await new Promise((resolve) => setTimeout(resolve, time));
    return value;
  };
  device.status.mockImplementation(async () => slowly('granted' as const));
  const open = (device as any).usual as () => Promise<never>;
  device.getUserMedia.mockImplementation(async () => {
    await slowly(0);
    // One opening in ten fails, as when another program has the microphone.
    if (random() < 0.1) throw new Error('in use');
    return open();
  });
  const names = Object.keys(happenings) as (keyof typeof happenings)[];
  return {
    ...all,
    presses,
    happenings,
    names,
    oneOf,
    calls,
    // A floor counts only on the newest socket and while connected. Ada's has no entry in
    // `socketOf`, so it comes out as null too.
    holder: () => (holder && socketOf.get(holder) === now() && session.state.isConnected ? holder : null),
    isDown: () => isDown,
  };
}

it('ends every talk', async () => {
  const t0 = performance.now();
  let heard = 0; const stats: number[] = [];
  const failures = new Map<string, number[]>();
  // `FROM=37 N=1` runs seed 37 alone, and `LOG` prints the steps that led to a failure.
  const N = Number(process.env.N ?? 100);
  const from = Number(process.env.FROM ?? 1);
  for (let seed = from; seed < from + N; seed++) {
    // Emptied in place, because the fake microphone goes on adding to this very list.
    device.microphones.length = 0;
    const random = randomFrom(seed);
    const all = await somebody(random);
    const { service, session, happenings, names, oneOf, isHeard, calls, holder, isDown, join, presses } = all;
    await join();
    const log: string[] = [];
    const fail = (why: string) => {
      // Only notes the seed, so the run goes on and one reason can gather many seeds, or the same
      // seed more than once.
      failures.set(why, [...(failures.get(why) ?? []), seed]);
      if (process.env.LOG) console.log(seed, why, log.join(' '));
    };
    for (let step = 0; step < 20; step++) {
      // Half the steps are the talk button alone, so that presses are often cut across by the
      // rest.
      const name = random() < 0.5 ? oneOf('down', 'up') : oneOf(...names);
      // Not waited for: the next step may come while this one is still under way.
      void happenings[name]();
      const time = oneOf(0, 0, 0.001, 0.01, 0.3, 1, 5);
      log.push(name, String(time));
      // Looked at right after the happening and again when time has passed, since a late answer
      // may open the voice. A whisper or an SOS may be heard without a finger on the button.
      if (!isDown() && isHeard() && !session.state.whispering && !session.state.sosRequestId) fail('heard without a finger');
      await pass(time);
      if (isHeard()) heard++;
      if (!isDown() && isHeard() && !session.state.whispering && !session.state.sosRequestId) fail('heard without a finger, later');
    }
    stats.push(calls.push);
    if (random() < 0.5) happenings.leaves();
    happenings.up(); session.whispers.endPttWhispering(); void session.sos.sosEnd();
    // Longer than the slowest answer, 12 seconds, and the slowest permission, 20 seconds, so
    // nothing drawn in the steps is still on its way by itself.
    await pass(90);
    // With a room to come back to, the microphone may stay open; without one it has to be closed.
    if (!session.state.rejoinRoom && device.microphones.some(({ readyState }) => readyState === 'live')) fail('microphone open after leaving');
    if (isHeard()) fail('heard in the end');
    // A release too few could leave the floor taken, and one too many would answer no press.
    if (calls.push !== calls.release) fail('presses and releases differ');
    if (holder() && holder() !== 'ada') { fail('the floor is taken'); if (process.env.LOG) console.log(service.sent.filter(([e]) => /button|leave|join/.test(e)).map(([e, p]) => `${e} ${String(p.request_id).slice(-8)} ${p.floor_id ? 'f' : ''}`).join('\n'), String(holder()).slice(-8), all.traced.filter((t) => String(t.what).startsWith('floor.')).map((t) => JSON.stringify({ ...t, wall: undefined })).join('\n')); }
    // From here on permission, microphone and floor work at once. Whatever the steps left behind,
    // the session has to recover from it.
    device.status.mockResolvedValue('granted');
    device.getUserMedia.mockImplementation((device as any).usual);
    service.answers['user-pushed-ptt-button'] = () => ({ status: 'granted' });
    // Ada may still have the floor or an SOS, and both would stand in the way of the next press.
    happenings.adaStops(); happenings.adaSosEnds();
    const was = [session.lifecycle.phase, session.state.currentRoom];
    // Only for somebody who has left: whoever still has a room to rejoin must find the way back
    // without help.
    if (!session.state.rejoinRoom) { await all.requestAdmission('harbour'); await session.connection.connect(); void session.joining.joinRoom('harbour', 'Kim'); }
    await pass(45);
    presses.start('ui');
    await pass(8);
    if (!isHeard()) fail('not heard by ' + was + JSON.stringify([process.env.LOG ? session.state.currentFloorState : '', holder(), session.state.currentFloorState.status, session.state.currentRoom, session.lifecycle.phase, session.state.isConnected, session.state.producer?.paused]));
    // Being heard by the state of the producer is not enough; the transport under it has to be
    // connected as well.
    if (session.state.sendTransport?.connectionState !== 'connected') fail('no way ' + session.state.sendTransport?.connectionState+ ' ' +session.lifecycle.phase);
    presses.stop('ui');
    if (random() < 0.5) happenings.leaves(); else session.joining.disconnect();
    await pass(30);
    // Once the channel is left or the session disconnected, no track may stay live, not even one
    // from an earlier step.
    if (device.microphones.some(({ readyState }) => readyState === 'live')) fail('microphone open');
    session.joining.disconnect();
    session.network.stop();
    // Timers that run out by themselves get 30 more seconds; one that is still there afterwards
    // would go on for good or too long.
    if (vi.getTimerCount() > 0) { await pass(30); if (vi.getTimerCount() > 0) fail(`timers ${vi.getTimerCount()}`); }
    // Otherwise what is left of this seed would fire during the next one.
    vi.clearAllTimers();
  }
  console.log(heard, stats.slice(0, 50).join(' '));
  console.log(N, Math.round(performance.now() - t0), 'ms');
  // Compared with an empty object, so a failure shows each reason with its seeds, ready to be run
  // again through `FROM`.
  expect(Object.fromEntries(failures)).toEqual({});
}, 600_000);

/*
 * Plays 2000 chance orders of presses, whispers, calls for help, broken connections and lost sound
 * against a whole voice session, and checks around each step that nobody is heard who doesn't want
 * to be. One function builds the session, makes the service and the device slow or failing, and
 * returns the happenings by name. The test draws from these, ends every reason to speak, and then
 * looks at the floor, at one more talk and at what is left open. All chance comes from the seed,
 * so the number in a failure message is enough to play that order again.
 */
import { expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { TalkPresses } from '../bloc/TalkPresses.ts';
import { noSocketRepository } from '../noSocketRepository.fixture.ts';
import { becomes, pass, voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

const orders = 2000;
const device = voiceInTest();
/**
 * Taken once, before the first order puts a slower and sometimes failing request in its place,
 * which still needs this one to open the microphone.
 */
const openMicrophone = device.getUserMedia.getMockImplementation();

const silent = { isHeard: false, unreleased: 0 };
const never = new Promise<never>(() => {});
const wait = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000));

/** By chance, and the same again for the same seed. */
function chances(seed: number) {
  // Seeds begin 1000 apart and each draw moves on by one, so two orders share no numbers as long
  // as each draws at most 1000 times.
  let at = seed * 1000;
  const number = () => {
    // Keeps the sine's digits after the fourth decimal place: 0.12345678 becomes 1234.5678 and
    // gives 0.5678. Taking off the floor keeps negative values in range too, as -0.3 gives 0.7.
    const many = Math.sin(++at) * 10_000;
    return many - Math.floor(many);
  };
  // One draw more or less shifts all that follow in the same order. A change to the code that
  // draws therefore gives a known seed another course.
  return {
    oneIn: (many: number) => number() * many < 1,
    oneOf: <T>(choices: readonly T[]): T => choices[Math.floor(number() * choices.length)] as T,
  };
}

/** A channel whose service is slow at times and loses answers, on a device of which the same can be said. */
async function somebody(seed: number) {
  const { oneIn, oneOf } = chances(seed);
  const all = await voiceSession();
  const { service, session, events, store } = all;
  const { line, joining, sos } = session;
  const stay = () => session.stay;
  const permissions = { can_listen: true, can_speak: true, can_whisper: true, can_send_sos: true };
  const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));

  /** By which press this person has the floor, and over which connection. Without that, the floor is free again. */
  let talk: { readonly request: unknown; readonly connection: unknown } | null = null;
  const connection = () => (line.isConnected ? service.sockets.at(-1) : null);
  // In seconds. Zero stands there twice, so two answers in seven come without delay.
  const slowly = () => wait(oneOf([0, 0, 0.001, 0.04, 0.3, 2, 12]));
  Object.assign(service.answers, {
    async 'user-pushed-ptt-button'({ request_id: request }: { request_id: string }) {
      const asking = connection();
      // When false, the service still decides and may give the floor away, but its answer gets
      // lost. The release has to free such a floor as well.
      const isHeard = !oneIn(10);
      // A release may overtake a press.
      if (isHeard) await slowly();
      // If the connection changed during the wait, the press gets neither floor nor answer.
      if (asking !== connection()) return never;
      const isGranted = !oneIn(5);
      if (isGranted) talk = { request, connection: asking };
      const answer = isGranted ? { status: 'granted', floor_id: request } : { status: 'busy', name: 'Ada' };
      return isHeard ? answer : never;
    },
    async 'user-released-ptt-button'({ request_id }: { request_id: string }) {
      // A release that belongs to another press leaves the floor as it is and is answered with
      // `idle`. The floor is freed before the wait, so a slow or lost answer doesn't hold it.
      const isMeant = talk?.request === request_id;
      if (isMeant) talk = null;
      await slowly();
      return oneIn(10) ? never : { status: isMeant ? 'released' : 'idle' };
    },
    'ptt-leave-channel'() {
      talk = null;
      return { ok: true };
    },
    async 'ptt-whispering'() {
      await slowly();
      return { ok: !oneIn(3) };
    },
    async 'ptt-start-sos'() {
      await slowly();
      return { status: oneIn(3) ? 'denied' : 'granted' };
    },
  });

  // Wrapped so that calls can be counted: pushes minus releases must be 0 whenever nobody wants to
  // be heard. The stay is asked for at each call, not kept.
  const push = vi.fn((...asked: [string, string]) => stay().floor.push(...asked));
  const release = vi.fn(() => stay().floor.release());
  const presses = new TalkPresses(
    {
      ...noSocketRepository,
      push,
      release,
      sos,
    },
    store,
  );
  events.floorControl.subscribe((now) => presses.floorChanged(now));
  events.joinedRoom.subscribe(() => presses.startOver());

  // Speaks for Ada unless the extra fields say otherwise, as rightLost does with this person's own
  // socket id. Nothing is told while the line is down.
  const tell = (event: string, more: object = {}) =>
    line.isConnected && service.tell(event, { socket_id: 'ada', name: 'Ada', priority: 305, ...more });
  const allow = (status: 'granted' | 'denied') =>
    device.status.mockImplementation(async () => {
      await slowly();
      return status;
    });
  device.getUserMedia.mockImplementation(async () => {
    await slowly();
    if (oneIn(10) || !openMicrophone) throw new Error('in use');
    return openMicrophone();
  });

  let isDown = false;
  const happenings = {
    down() {
      isDown = true;
      presses.start(oneOf(['ui', 'hardware']));
    },
    up() {
      isDown = false;
      // Both sources are let go, because each press picked one by chance and several in a row may
      // have used both.
      for (const source of ['ui', 'hardware'] as const) presses.stop(source);
    },
    cutIn() {
      // Whoever has the floor is told of its loss before Ada's press arrives. If it was free, only
      // the press is told.
      if (talk) tell('ptt-floor-taken');
      talk = null;
      tell('user-pushed-ptt-button');
    },
    theyStop: () => tell('user-released-ptt-button'),
    rightLost() {
      talk = null;
      tell('ptt-floor-denied', { reason_code: 'ptt_not_allowed', socket_id: line.socket?.id });
    },
    whisper: () => stay().whispers.pttWhispering('ada'),
    whisperEnds: () => stay().whispers.endPttWhispering(),
    callForHelp() {
      presses.end();
      void sos.sosStart();
    },
    helpIsThere: () => void sos.sosEnd(),
    theyCallForHelp: () => tell('ptt-start-sos'),
    theyAreSafe: () => tell('ptt-end-sos'),
    connectionBreaks: () => line.isConnected && service.breakConnection(),
    soundIsLost: () => tell('ptt-error', { rejoin_required: true }),
    streamIsLost: () => tell('ptt-error', { rejoin_required: true, code: 'no_stream' }),
    transport() {
      const { state } = stay();
      const transport = oneOf([state.sendTransport, state.recvTransport]);
      if (transport) becomes(transport, oneOf(['disconnected', 'failed', 'connected']));
    },
    look: () => void stay().rebuilding.ensureChannelSession(),
    leave() {
      presses.startOver();
      void store.removeKey('room_name');
      joining.leaveChannel();
    },
    join: () => line.isConnected && void joining.joinRoom('harbour', 'Kim'),
    unplug: () => device.microphones.at(-1)?.unplug(),
    otherRoute() {
      // The controller is shared, so this number goes on rising from one order to the next.
      AudioRouteController.instance.routeGeneration += 1;
    },
    forbid: () => void allow('denied'),
    allow: () => void allow('granted'),
  };
  happenings.allow();
  await all.join({ my_priority: 410 });
  return {
    ...all,
    happenings,
    push,
    release,
    oneIn,
    oneOf,
    hasTheFloor: () => talk !== null && talk.connection === connection(),
    // As long as one of these holds, being heard is allowed, and the checks for silence are left
    // out.
    wantsToBeHeard: () => isDown || stay().state.whispering || all.session.sos.isOn,
  };
}

it(`closes the microphone and frees the floor, in ${orders} orders of whatever may happen`, async () => {
  for (let seed = 1; seed <= orders; seed++) {
    const all = await somebody(seed);
    const { session, service, happenings, push, release, isHeard, oneIn, oneOf } = all;
    const names = Object.keys(happenings) as (keyof typeof happenings)[];
    const happened: string[] = [];
    // The message lists all steps so far with their seconds, so a failure shows the way that led
    // to it.
    const holds = (what: string, is: unknown, expected: unknown) =>
      expect(is, `${what} in order ${seed}: ${happened.join(', ')}`).toEqual(expected);
    const sound = () => ({
      isHeard: isHeard(),
      unreleased: push.mock.calls.length - release.mock.calls.length,
    });
    const happens = async (name: keyof typeof happenings, seconds: number) => {
      happened.push(name, `${seconds} s`);
      happenings[name]();
      // Looked at twice: here before any time passes, so closing may not wait for an answer, and
      // again afterwards, when late answers could have opened the microphone once more.
      if (!all.wantsToBeHeard()) holds('at once', sound(), silent);
      await pass(seconds);
      if (!all.wantsToBeHeard()) holds('after that', sound(), silent);
    };

    for (let step = 0; step < 20; step++) {
      // A little more than half of the steps are presses and releases, since both are among all
      // the names as well.
      await happens(oneIn(2) ? oneOf(['down', 'up']) : oneOf(names), oneOf([0, 0, 0.001, 0.01, 0.3, 1, 5]));
    }
    if (oneIn(2)) await happens('leave', 0);
    // Ends the press, the whisper, both calls for help and Ada's talk, with no time in between.
    const ends = ['up', 'whisperEnds', 'helpIsThere', 'theyAreSafe', 'theyStop'] as const;
    for (const end of ends) await happens(end, 0);
    // From here on, permission and microphone no longer lag or fail by chance, nor does an earlier
    // `forbid` hold. The minute after it outlasts the longest single delay of 12 seconds.
    for (const isSlow of [device.status, device.getUserMedia]) isSlow.mockReset();
    await pass(60);
    holds('the end', { ...sound(), hasTheFloor: all.hasTheFloor() }, { ...silent, hasTheFloor: false });
    // Whoever still wants a room must be able to talk again, which shows that silence wasn't
    // reached by breaking something. Whoever left must have no microphone open.
    if (session.stay.state.wantedRoom) {
      // Always granted now: a busy answer by chance would make the next check fail for no reason.
      service.answers['user-pushed-ptt-button'] = () => ({ status: 'granted' });
      await happens('down', 1);
      holds('the next talk', isHeard(), true);
      await happens('up', 0);
    } else holds('microphones after leaving', device.openMicrophones(), 0);

    session.joining.disconnect();
    session.end();
    await pass(30);
    // A timer left over would also run on into the next order.
    holds('what is left', [device.openMicrophones(), vi.getTimerCount()], [0, 0]);
  }
}, 120_000);

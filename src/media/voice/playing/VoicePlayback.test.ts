/*
 * Drives the player of voice notes with a made-up engine that writes down its orders, and compares
 * that log and the published state. Tests send engine reports through subjects, and fake timers
 * stand in for the waits of 20 seconds and two minutes. Signing in before each test ends the
 * former visit, which closes a player left over from the test before. Both kinds of engine are
 * covered: the one that opens single notes and the one that takes a queue.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import { OnTheAir } from '../../../voice/OnTheAir.ts';
import { readPhoneVoiceState } from './PhoneVoiceState.ts';
import { throughOf } from './Playback.ts';
import type { FileEngine, QueueEngine, VoiceEngineState } from './VoiceEngine.ts';
import { VoicePlayback } from './VoicePlayback.ts';

/**
 * Lasts 4000 ms, so a position from 3750 on counts as near the end.
 */
const note = (id: number): VoiceTrack => ({
  ...{ id, url: `https://harbour.example/${id}`, title: 'Ben', senderId: 2 },
  ...{ avatar: null, durationMs: 4000, mine: false, at: null },
});
const notes = [note(1), note(2), note(3)];
/**
 * Lets pending promises run. The player starts a following note without anyone awaiting it.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);

function signIn(scopeId: string): void {
  // A player's engine is tied to the visit, so ending the visit releases it.
  AccountVisit.current.value?.end();
  AccountVisit.current.next(new AccountVisit({ scopeId, accountId: 'ada', serverId: scopeId }));
}

beforeEach(() => {
  vi.useFakeTimers();
  signIn('harbour');
});
afterEach(() => vi.useRealTimers());

/** A player whose engine notes what it is told. */
function setUp() {
  const told: string[] = [];
  const engine = {
    takesTheQueue: false as const,
    durationMs: 0,
    positions: new Subject<number>(),
    states: new Subject<VoiceEngineState>(),
    open: vi.fn(async ({ id }: VoiceTrack) => void told.push(`open ${id}`)),
    fetchAhead: ({ id }: VoiceTrack) => told.push(`ahead ${id}`),
    play: async () => told.push('play'),
    pause: () => told.push('pause'),
    seek: (ms: number) => told.push(`seek ${ms}`),
    setSpeed: (speed: number) => told.push(`speed ${speed}`),
    dispose: () => told.push('dispose'),
  } satisfies FileEngine;
  // Reading the log also empties it. A bare call to told() therefore discards what came before.
  return { player: new VoicePlayback(() => engine), engine, told: () => told.splice(0).join(', ') };
}

it('plays on from the pressed note at the chosen speed, and rests at the beginning of the last', async () => {
  const { player, engine, told } = setUp();
  // No engine exists yet. The speed waits in the state and is given to the engine once the note is
  // open.
  player.setSpeed(1.5);
  await player.pressed(note(2), notes);
  expect(told()).toBe('open 2, speed 1.5, play, ahead 3');
  engine.states.next('ended');
  await settled();
  expect(told()).toBe('open 3, speed 1.5, play');
  // Without the reset at the end, this position would remain in the state.
  engine.positions.next(4000);
  engine.states.next('ended');
  expect(player.state.value).toMatchObject({ index: 2, positionMs: 0, playing: false });
});

it('seeks only when the finger lifts, and begins again from near the end', async () => {
  const { player, engine, told } = setUp();
  await player.pressed(note(3), notes);
  // The second press on the current note pauses it.
  await player.pressed(note(3), notes);
  told();
  player.holdAt(1.4);
  engine.positions.next(1000);
  // The held place is limited to 1 and hides the position of 1000 that came meanwhile.
  expect([throughOf(player.state.value), told()]).toEqual([1, '']);
  player.keepItsPlace();
  // Nothing is held any more, so letting go must not seek. The reported 1000 of 4000 shows again
  // as 0.25.
  player.letGo();
  expect([throughOf(player.state.value), told()]).toEqual([0.25, '']);
  // 0.95 of 4000 is 3800. That is past 3750, so the toggle below goes back to 0 before it plays.
  player.holdAt(0.95);
  player.letGo();
  player.letGo();
  await player.toggle();
  expect(told()).toBe('seek 3800, seek 0, play');
});

it.each([
  ['fails', () => Promise.reject(new Error('gone')), /would not play\.$/],
  ['never comes', () => new Promise<undefined>(() => {}), /or the connection dropped\.$/],
])('says so when a note %s, and fetches it anew at the next press', async (_, open, words) => {
  const { player, engine, told } = setUp();
  // Applies to the first opening alone; the press further down gets the working engine.
  engine.open.mockImplementationOnce(open);
  // Not awaited, because in the second case this promise never settles.
  void player.pressed(note(3), notes);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(player.state.value).toMatchObject({ loading: false, playing: false });
  expect(player.state.value.problem).toMatch(words);
  told();
  // After a failed start the engine holds no note, so the press has to open it again and not
  // merely play.
  await player.pressed(note(3), notes);
  expect(told()).toBe('open 3, speed 1, play');
  expect(player.state.value).toMatchObject({ problem: null, playing: true });
});

// The last column tells whether the player gives up. A second 'loading' does not prolong the wait,
// while 'playing' ends it and a later 'loading' begins a new one.
it.each<[string, VoiceEngineState[], boolean]>([
  ['says nothing more', [], true],
  ['never stops loading', ['loading', 'loading'], true],
  ['is stuck on the next note', ['playing', 'loading'], true],
  ['plays', ['loading', 'playing'], false],
  ['is paused', ['loading', 'paused'], false],
])("waits only so long when the phone's player takes the queue and %s", async (_, reports, givesUp) => {
  const engine = {
    ...setUp().engine,
    takesTheQueue: true,
    moves: new Subject<number>(),
    // Taking the queue succeeds at once but proves no sound, so the deadline goes on running.
    takeTheQueue: async () => {},
  } satisfies QueueEngine;
  const player = new VoicePlayback(() => engine);
  await player.pressed(note(1), notes);
  for (const state of reports) engine.states.next(state);
  await vi.advanceTimersByTimeAsync(20_000);
  // A late report must not bring back the loading sign on a note that was given up. Elsewhere it
  // does show.
  engine.states.next('loading');
  const { problem, loading } = player.state.value;
  expect([problem?.endsWith('connection dropped.') ?? false, loading]).toEqual([givesUp, !givesUp]);
});

it.each<[string, (player: VoicePlayback) => unknown]>([
  ['a call pauses it', (player) => player.pause()],
  ['it is stopped', (player) => player.close()],
  ['another note is pressed', (player) => player.pressed(note(3), notes)],
  ['another account comes', () => signIn('quarry')],
])('lets no note begin that was still loading when %s', async (_, overtake) => {
  const { player, engine, told } = setUp();
  const loading = new Subject<undefined>();
  // Holds back the first opening until the subject emits, so that something can overtake it.
  engine.open.mockReturnValueOnce(firstValueFrom(loading));
  void player.pressed(note(1), notes);
  await overtake(player);
  told();
  loading.next(undefined);
  // Longer than the 20 seconds of the deadline, which must not report a problem for a start that
  // was broken off.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(told()).toBe('');
  expect(player.state.value).toMatchObject({ loading: false, problem: null });
});

describe('an open microphone', () => {
  // Shared by the players of these tests, so each test lets go of whatever it holds.
  const air = OnTheAir.instance;
  // Has to outlast the settle time for which the air must be quiet before a note goes on.
  const quiet = () => vi.advanceTimersByTimeAsync(600);

  it('pauses a note, which goes on from there once nobody is heard any more', async () => {
    const { player, told } = setUp();
    await player.pressed(note(3), notes);
    told();
    air.hold('floor', 'voiceArriving');
    air.hold('floor', 'microphoneOpen');
    // The arriving voice alone pauses nothing; the one pause comes from the microphone.
    expect([told(), player.state.value.playing]).toEqual(['pause', false]);
    // Somebody answers at once.
    air.hold('floor', null);
    air.hold('floor', 'voiceArriving');
    await quiet();
    expect(told()).toBe('');
    air.hold('floor', null);
    await quiet();
    expect([told(), player.state.value.playing]).toEqual(['play', true]);
  });

  it('plays no note once more that had just ended, and goes on with the next', async () => {
    const { player, engine, told } = setUp();
    await player.pressed(note(2), notes);
    // Past 3750, so the note counts as heard and the next one is started in its place.
    engine.positions.next(3900);
    air.hold('floor', 'microphoneOpen');
    told();
    air.hold('floor', null);
    await quiet();
    expect(told()).toBe('open 3, speed 1, play');
  });

  it('leaves it paused where that took so long that they have lost the thread', async () => {
    const { player, told } = setUp();
    await player.pressed(note(3), notes);
    air.hold('floor', 'microphoneOpen');
    // Keeps the air busy after the microphone has closed, until the two minutes for going on are
    // over.
    air.hold('sos', 'sos');
    air.hold('floor', null);
    await vi.advanceTimersByTimeAsync(120_000);
    told();
    air.hold('sos', null);
    await quiet();
    expect([told(), player.state.value.playing]).toEqual(['', false]);
  });

  // A note goes on by itself only if the microphone paused it and nothing was done since. Pausing
  // or stopping cancels the plan to go on; a note that already plays is left alone.
  it.each<[string, (player: VoicePlayback) => unknown]>([
    ['was paused before', () => {}],
    ['was played and paused meanwhile', (player) => player.toggle().then(() => player.toggle())],
    ['was played meanwhile', (player) => player.toggle()],
    ['was stopped', (player) => player.close()],
  ])('leaves a note as it is that %s', async (what, act) => {
    const { player, told } = setUp();
    await player.pressed(note(3), notes);
    // Has to come before the microphone opens, unlike the other acts.
    if (what === 'was paused before') player.pause();
    air.hold('floor', 'microphoneOpen');
    await act(player);
    told();
    // Differs by case: true only for the note that was played meanwhile.
    const { playing } = player.state.value;
    air.hold('floor', null);
    await quiet();
    expect([told(), player.state.value.playing]).toEqual(['', playing]);
  });
});

describe('a note that is taken back from everybody', () => {
  it('stops, and is passed over when its turn would come', async () => {
    const { player, engine, told } = setUp();
    await player.pressed(note(1), notes);
    // Not the current note, so it is merely remembered. The queue keeps its length and its
    // indexes.
    player.messageWasDeleted(2);
    told();
    engine.states.next('ended');
    await settled();
    expect(told()).toBe('open 3, speed 1, play');
    // This one is current, so the player closes, and the toggle after it finds nothing to play.
    player.messageWasDeleted(3);
    await player.toggle();
    expect([told(), player.state.value.queue]).toEqual(['dispose', []]);
  });

  it("is passed over by the phone's player, too", async () => {
    const taken: number[] = [];
    const engine = {
      ...setUp().engine,
      takesTheQueue: true,
      moves: new Subject<number>(),
      takeTheQueue: async (_, from) => void taken.push(from),
    } satisfies QueueEngine;
    const player = new VoicePlayback(() => engine);
    await player.pressed(note(1), notes);
    player.messageWasDeleted(2);
    // The phone moves on to the deleted note by itself. The player answers by handing over the
    // queue again from index 2.
    engine.moves.next(1);
    await settled();
    expect([taken, player.state.value.index]).toEqual([[0, 2], 2]);
    await player.pressed(note(1), notes);
    player.messageWasDeleted(3);
    // Nothing is left after index 2, so the player closes and its queue is empty.
    engine.moves.next(2);
    expect(player.state.value.queue).toEqual([]);
  });
});

it("does not take one server's note for another's with the same id", async () => {
  const { player, told } = setUp();
  await player.pressed(note(3), notes);
  told();
  signIn('quarry');
  // Signing in elsewhere has emptied the state, so the same id is no second press. Without a list,
  // the note itself is the queue.
  await player.pressed(note(3), []);
  expect(told()).toBe('dispose, open 3, speed 1, play');
});

it("reads the phone's reports, and takes no damaged one for a player that has stopped", () => {
  // The 7 is dropped, 5.9 is cut to 5, and a mine of 1 is not true. The missing index becomes -1,
  // which means stopped.
  expect(readPhoneVoiceState({ queue: [7, { id: 5.9, mine: 1 }], positionMs: 12.7 })).toMatchObject({
    ...{ index: -1, positionMs: 12, speed: 1, playing: false },
    queue: [{ id: 5, url: '', mine: false, at: null }],
  });
  // In turn: no object, an index as text, a queue as text, and a note whose time is text.
  const damaged = [null, { index: '0' }, { queue: '[]' }, { queue: [{ at: 'now' }] }];
  expect(damaged.map(readPhoneVoiceState)).toEqual([null, null, null, null]);
});

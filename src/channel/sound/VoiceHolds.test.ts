/*
 * Checks which holds `VoiceHolds` sets while events of the floor, of whispers and of an SOS come
 * in, and that they are let go again. The first test puts a map and a set in the place of the
 * session's hooks and of `TheSoundComesFirst`, and compares both after each step. The later tests
 * pass the hooks on to a real `OnTheAir` and break the line or the sound, to see what is held
 * during the break and after it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { TheSoundComesFirst } from '../../voice/TheSoundComesFirst.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { sessionInTest } from '../session/SessionInTest.fixture.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import { ada, onAChannelWithSos } from '../sos/SosInTest.fixture.ts';
import { microphoneInTest } from './VoiceInTest.fixture.ts';

beforeEach(() => void vi.spyOn(console, 'debug').mockReturnValue());
afterEach(() => void vi.restoreAllMocks());

it('lets the app itself speak only when nobody is heard', async () => {
  const { session, events, hooks } = await sessionInTest();
  const held = new Map<string, string>();
  // The number in a hold's name counts up with each `VoiceHolds` made, so it depends on the
  // sessions before. Without it 'voice#3/floor' reads 'floor', whatever ran earlier.
  const nameOf = (hold: string) => hold.replace(/^voice#\d+\//, '');
  hooks.holdSpeech = (hold, kind) => {
    if (kind) held.set(nameOf(hold), kind);
    else held.delete(nameOf(hold));
  };
  hooks.releaseSpeech = () => held.clear();
  const first = new Set<string>();
  vi.spyOn(TheSoundComesFirst.instance, 'hold').mockImplementation((hold, isOn) => {
    if (isOn) first.add(nameOf(hold));
    else first.delete(nameOf(hold));
  });
  const now = () => [Object.fromEntries(held), [...first]];
  session.holds.start();

  const floor = (status: PttFloorControlState['status'], local = false) =>
    events.floorControl.next({ ...PttFloorControlState.idle, status, local });
  // A request of one's own already counts as an open microphone, before the floor is granted.
  floor('requesting', true);
  expect(now()).toEqual([{ floor: 'microphoneOpen' }, ['floor']]);
  floor('busy');
  expect(now()).toEqual([{ floor: 'voiceArriving' }, ['floor']]);
  floor('released');
  events.whisperingTo.next('ada');
  expect(now()).toEqual([{ 'whisper-out': 'microphoneOpen' }, ['whisper-out']]);
  events.whisperingTo.next(null);

  // The hold for one's own SOS goes to the session's hooks alone, which is why the second list
  // stays empty.
  session.holds.holdForMySos(true);
  expect(now()).toEqual([{ 'sos-mine': 'microphoneOpen' }, []]);
  session.holds.holdForMySos(false);
  expect(now()).toEqual([{}, []]);

  // Leaves a hold standing on purpose: after the steps before, nothing is held, and the end of the
  // session would have nothing to let go.
  floor('granted');
  session.end();
  expect(held.size).toBe(0);
});

describe("after a break of this person's own line", () => {
  const pass = timeInTest();
  microphoneInTest();

  async function listening() {
    const all = await onAChannelWithSos(pass);
    const air = new OnTheAir();
    // The hooks lead to `air` before `start` subscribes, so that no hold of these tests goes
    // elsewhere.
    all.hooks.holdSpeech = (hold, kind) => air.hold(hold, kind);
    all.hooks.releaseSpeech = (from) => air.releaseEverythingFrom(from);
    all.session.holds.start();
    return { ...all, air, held: () => [...air.held()].sort() };
  }

  it("nothing talks over a colleague's SOS that goes on", async () => {
    const { service, session, air, held } = await listening();
    service.answers['ptt-join-request'] = ({ room }) => {
      // Put off by a microtask, so that the request has its answer before the person is let in.
      queueMicrotask(() => service.letIn(room, { existingPeers: [ada] }));
      return { ok: true };
    };
    service.tell('ptt-start-sos', ada);
    void session.stay.floor.push('', '');
    await pass();
    expect(held()).toEqual(['microphoneOpen', 'sos']);
    // The break shows in two steps, because the floor's subscription is older than that of the
    // alerts: first 'microphoneOpen' goes and leaves ['sos'], then the alert goes and leaves [].
    // Afterwards the alert is held again, and then Ada's voice beside it.
    const seen: string[][] = [];
    air.changes.subscribe(() => seen.push(held()));
    service.breakConnection();
    await pass(10);
    service.tell('ptt-start-sos', ada);
    // Meanwhile the app may say that their talk has ended: nobody is heard.
    expect(seen).toEqual([['sos'], [], ['sos'], ['sos', 'voiceArriving']]);
    service.tell('ptt-end-sos', ada);
    expect(held()).toEqual([]);
  });

  it.each<[string, (here: Awaited<ReturnType<typeof listening>>) => unknown]>([
    ['the connection broke', ({ service }) => service.breakConnection()],
    ['their sound was lost', ({ session }) => session.stay.rebuilding.rebuildSessionFromScratch()],
  ])('whoever calls for help can be told that nobody hears them: %s', async (_why, breakOff) => {
    const here = await listening();
    await here.sos.sosStart();
    await pass();
    expect(here.held()).toContain('microphoneOpen');
    breakOff(here);
    // No time passes between the break and this check: the hold has to go at once, and not when
    // the way back is found.
    expect(here.held()).toEqual([]);
    await pass(10);
    expect(here.held()).toContain('microphoneOpen');
  });
});

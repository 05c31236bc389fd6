import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TheSoundComesFirst } from '../../voice/TheSoundComesFirst.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { sessionInTest } from '../session/SessionInTest.fixture.ts';

beforeEach(() => void vi.spyOn(console, 'debug').mockReturnValue());
afterEach(() => void vi.restoreAllMocks());

it('lets the app itself speak only when nobody is heard', async () => {
  const { session, events, hooks } = await sessionInTest();
  const held = new Map<string, string>();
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
  floor('requesting', true);
  expect(now()).toEqual([{ floor: 'microphoneOpen' }, ['floor']]);
  floor('busy');
  expect(now()).toEqual([{ floor: 'voiceArriving' }, ['floor']]);
  floor('released');
  events.whisperingTo.next('ada');
  expect(now()).toEqual([{ 'whisper-out': 'microphoneOpen' }, ['whisper-out']]);
  events.whisperingTo.next(null);

  session.holds.holdForMySos(true);
  events.sosStarted.next([{ room: '', name: 'Ada', socketId: 'ada', latitude: null, longitude: null }]);
  expect(now()).toEqual([{ 'sos-mine': 'microphoneOpen', sos: 'sos' }, []]);
  events.sosEnded.next([]);
  session.holds.holdForMySos(false);
  expect(now()).toEqual([{}, []]);

  floor('granted');
  events.disconnected.next();
  expect(held.size).toBe(0);
  session.end();
});

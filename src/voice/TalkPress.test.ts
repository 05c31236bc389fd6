/*
 * Drives one press by hand, with fingers going down and up and with fresh inputs, and checks which
 * callbacks follow and what the look says. Both callbacks write to `heard`, so a single array
 * shows their order and any double call. Fake time lets two minutes pass at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TalkPress, type TalkPressInputs } from './TalkPress.ts';

let heard: string[];
let free: TalkPressInputs;
let press: TalkPress;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  heard = [];
  free = {
    // Reads `press` only when a press starts, so `free` can be built before it. The entry also
    // records the look at that very moment.
    onPressStart: () => heard.push(`start, ${press.look.value}`),
    onPressEnd: () => heard.push('end'),
    enabled: true,
    whisperedTo: false,
    blockedBySpeaker: false,
    blockedMessage: null,
    externalActive: false,
  };
  press = new TalkPress(free);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const once = ['start, pressed', 'end'];

it('shows a press before anything else happens, and ends it once', () => {
  press.down(1, 'touch');
  expect(heard).toEqual(['start, pressed']);
  press.up(1, 'touch');
  press.up(1, 'touch', { isCancelled: true });
  expect([heard, press.look.value]).toEqual([once, 'idle']);
});

it('ends with the finger that came down last', () => {
  press.down(1, 'touch');
  press.down(2, 'touch');
  press.up(1, 'touch');
  expect(press.isOn).toBe(true);
  press.up(2, 'touch');
  expect(heard).toEqual(once);
});

// 119,999 ms leave it on and one more ends it. The late release then adds no second end.
it('ends a forgotten press after two minutes', () => {
  press.down(1, 'mouse');
  vi.advanceTimersByTime(119_999);
  expect(press.isOn).toBe(true);
  vi.advanceTimersByTime(1);
  press.up(1, 'mouse');
  expect(heard).toEqual(once);
});

// The last column tells whether the press outlives the change. Only a whisper lets it, though
// `enabled` is false there too. The later plain loss of the right ends that one as well, so each
// row hears one start and one end.
it.each<[string, Partial<TalkPressInputs>, boolean]>([
  ['somebody takes the floor', { blockedBySpeaker: true }, false],
  ['the right to talk is lost', { enabled: false }, false],
  ['the service ends the talk', { isCutOff: true }, false],
  ['somebody begins to whisper', { enabled: false, whisperedTo: true }, true],
])('when %s during a press', (_what, change, goesOn) => {
  press.down(1, 'touch');
  press.take({ ...free, ...change });
  expect(press.isOn).toBe(goesOn);
  press.take({ ...free, enabled: false });
  press.up(1, 'touch');
  expect(heard).toEqual(once);
});

it('says why there is no press, as long as the finger rests on it', () => {
  // A message of blanks counts as none, so there is nothing to show.
  press.take({ ...free, enabled: false, blockedMessage: ' ' });
  press.down(1, 'touch');
  expect(press.look.value).toBe('idle');

  const refused = { ...free, enabled: false, blockedMessage: 'Ada is speaking.' };
  press.take(refused);
  press.down(1, 'touch');
  expect(press.look.value).toBe('refused');
  press.up(1, 'touch');
  expect(press.look.value).toBe('idle');

  // The finger still rests when talking becomes free: the refusal goes, but no talk starts without
  // a new press.
  press.down(1, 'touch');
  press.take(free);
  expect([press.look.value, heard]).toEqual(['idle', []]);
});

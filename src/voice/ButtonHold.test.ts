/*
 * Feeds a ButtonHold with presses, releases and changed inputs, and checks both what it reports
 * and what it shows. The callbacks write into one list, so a missing, doubled or misplaced start
 * or end shows up as a different list. Fake timers stand in for the long waits, and they are set
 * up before the button is made.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ButtonHold, type ButtonHoldInputs } from './ButtonHold.ts';

let heard: string[];
let free: ButtonHoldInputs;
let hold: ButtonHold;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  heard = [];
  free = {
    // Notes the look at the moment of the call, which proves that the button shows the press
    // before its start is run.
    onPressStart: () => heard.push(`start, ${hold.look.value}`),
    // The push gives back a number and not true, so an ending here doesn't bring up the look
    // 'ended' by way of this callback.
    onPressEnd: (byItself) => heard.push(byItself ? 'ended by itself' : 'end'),
    enabled: true,
    whisperedTo: false,
    blockedBySpeaker: false,
    externalActive: false,
  };
  hold = new ButtonHold(free);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const once = ['start, pressed', 'end'];
const cutOff = ['start, pressed', 'ended by itself'];

it('shows a press before anything else happens, and ends it once', () => {
  hold.down(1, 'touch');
  expect(heard).toEqual(['start, pressed']);
  hold.up(1, 'touch');
  // The holder is already gone, so the late cancel ends nothing a second time.
  hold.up(1, 'touch', { isCancelled: true });
  expect([heard, hold.look.value]).toEqual([once, 'idle']);
});

describe('a talk lasts as long as it is held', () => {
  // Passes isFirst, which drops other holders of the same kind as having gone up unnoticed.
  const begins = () => hold.down(1, 'touch', true);

  it.each<[string, begin: () => void, meanwhile: () => void, letGo: () => void]>([
    [
      'while another finger passes by',
      begins,
      () => {
        hold.down(2, 'touch');
        hold.up(2, 'touch');
      },
      () => hold.up(1, 'touch'),
    ],
    [
      'by one hand after the other',
      begins,
      () => {
        hold.down(2, 'touch');
        hold.up(1, 'touch');
      },
      () => hold.up(2, 'touch'),
    ],
    [
      'by the mouse, while a finger passes by',
      () => hold.down(1, 'mouse', true),
      () => {
        // It is the first of the touches only, so the mouse stays among the holders and the press
        // outlives the finger.
        hold.down(2, 'touch', true);
        hold.up(2, 'touch');
      },
      () => hold.up(1, 'mouse'),
    ],
    [
      'by the only finger on the screen, though another never seemed to go up',
      begins,
      () => hold.down(2, 'touch', true),
      () => hold.up(2, 'touch'),
    ],
    [
      'by a finger that takes over from a click',
      () => hold.down('screenReader', 'click'),
      begins,
      () => hold.up(1, 'touch'),
    ],
    [
      'anew, while the finger of the last one still rests there',
      () => {
        begins();
        // Any new refusal object ends the talk, but finger 1 stays among the holders. The next
        // press must clear it, or letting go of finger 2 would leave the button on.
        hold.take({ ...free, cutOffBy: {} });
        heard = [];
      },
      () => hold.down(2, 'touch'),
      () => hold.up(2, 'touch'),
    ],
  ])('%s', (_how, begin, meanwhile, letGo) => {
    begin();
    meanwhile();
    expect([heard, hold.isOn]).toEqual([['start, pressed'], true]);
    letGo();
    expect([heard, hold.isOn]).toEqual([once, false]);
  });
});

it('ends a forgotten press after two minutes', () => {
  hold.down(1, 'mouse');
  // One millisecond short of the limit of 120,000.
  vi.advanceTimersByTime(119_999);
  expect(hold.isOn).toBe(true);
  vi.advanceTimersByTime(1);
  expect([heard, hold.look.value]).toEqual([cutOff, 'over']);
  // The release only clears the look. The end has been told once and isn't told again.
  hold.up(1, 'mouse');
  expect([heard, hold.look.value]).toEqual([cutOff, 'idle']);
});

it('begins nothing with a click that is meant to end what has ended by itself', () => {
  let isMeantToEnd = false;
  hold.take({ ...free, isMeantToEnd: () => isMeantToEnd });
  hold.down('screenReader', 'click');
  vi.advanceTimersByTime(120_000);
  isMeantToEnd = true;
  // This click returns before it touches holders, timer or look, so the person can still be told
  // how the talk ended.
  hold.down('screenReader', 'click');
  expect([heard, hold.look.value]).toEqual([cutOff, 'ended']);
  isMeantToEnd = false;
  hold.down('screenReader', 'click');
  expect(hold.isOn).toBe(true);
  hold.up('screenReader', 'click');
  expect(heard).toEqual([...cutOff, ...once]);
});

it.each<[string, Partial<ButtonHoldInputs>, boolean]>([
  ['somebody takes the floor', { enabled: false, blockedBySpeaker: true }, false],
  ['the right to talk is lost', { enabled: false }, false],
  ['the service ends the talk', { cutOffBy: {} }, false],
  ['somebody begins to whisper', { enabled: false, whisperedTo: true }, true],
])('when %s during a press', (_what, change, goesOn) => {
  hold.down(1, 'touch');
  // A press ends when the right to talk goes from there to not there, and a whisper counts as such
  // a right. So the last case goes on although enabled is false.
  hold.take({ ...free, ...change });
  expect(hold.isOn).toBe(goesOn);
  // Now the whisper is gone as well, which ends the last case too. The others are over already and
  // must not end twice.
  hold.take({ ...free, enabled: false });
  // Getting the right back starts nothing while the finger still rests there.
  hold.take(free);
  expect(hold.look.value).toBe('over');
  hold.up(1, 'touch');
  expect([heard, hold.look.value]).toEqual([cutOff, 'idle']);
});

it('ends with a refusal also when the button has not heard of anything since the one before', () => {
  // Two empty objects are equal in content but not the same one. Refusals are told apart by
  // identity, so only the second counts as new.
  const [before, now] = [{}, {}];
  hold.take({ ...free, cutOffBy: before });
  hold.down(1, 'touch');
  hold.take({ ...free, cutOffBy: before });
  expect(hold.isOn).toBe(true);
  hold.take({ ...free, cutOffBy: now });
  expect([heard, hold.look.value]).toEqual([cutOff, 'over']);
});

it('knows that there is no press, as long as the finger rests on it', () => {
  const refused = { ...free, enabled: false };
  hold.take(refused);
  hold.down(1, 'touch');
  expect(hold.look.value).toBe('refused');
  hold.up(1, 'touch');
  expect(hold.look.value).toBe('idle');

  for (const [holder, afterwards] of [
    [1, 'refused'],
    ['screenReader', 'idle'],
  ] as const) {
    hold.take(refused);
    hold.down(holder, '');
    // Once talking is allowed again, a click has nothing to let go of and the button goes to rest.
    // A finger must go up first, so the refusal stays.
    hold.take(free);
    expect([hold.look.value, heard]).toEqual([afterwards, []]);
    hold.up(holder, '');
  }
});

it('is at rest again a while after a refused click, which nothing lets go of', () => {
  hold.take({ ...free, enabled: false });
  // The click's refusal lasts 5,000 milliseconds. A key gets no such timer and keeps it until it
  // is let go.
  for (const [holder, afterwards] of [
    ['screenReader', 'idle'],
    ['key', 'refused'],
  ] as const) {
    hold.down(holder, '');
    vi.advanceTimersByTime(4_999);
    expect(hold.look.value).toBe('refused');
    vi.advanceTimersByTime(1);
    expect(hold.look.value).toBe(afterwards);
  }
});

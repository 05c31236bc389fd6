/*
 * Pins the talk button's sizing and placing to worked numbers. Window sizes and rooms are passed
 * in as plain values, so nothing is rendered or measured, and no case depends on another. Where a
 * place is matched by some of its fields, the others go unchecked.
 */
import { expect, it } from 'vitest';
import { AppResponsive } from '../../ui/layout/AppResponsive.ts';
import { placeTheButton, pressableDiameter, talkButtonSize } from './talkButtonSize.ts';

// The tiny watch meets the lower limit of the scale: 150 / 420 is about 0.36, raised to 0.42, and
// 140 * 0.42 = 58.8.
it.each([
  ['a phone', 390, 844, 156, 236],
  ['a low window', 844, 390, 123.2, 193.6],
  ['a watch', 240, 240, 80, 125.7],
  ['a tiny watch', 150, 150, 58.8, 92.4],
])('is as large as %s has room for', (_what, width, height, core, whole) => {
  const size = talkButtonSize(new AppResponsive(width, height), 'theWholeScreen');
  expect(size.core).toBeCloseTo(core, 1);
  expect(size.width).toBeCloseTo(whole, 1);
});

// A different limit decides each row: width on the phone (362 * 0.58), height on the low phone
// (242 * 0.64) and the watch (151 * 0.72), and the cap of 250 on the desktop.
it.each([
  ['a phone', 390, 844, 362, 518, 210],
  ['a low phone', 320, 568, 292, 242, 155],
  ['a watch', 240, 240, 224, 151, 109],
  ['a desktop', 1440, 900, 620, 574, 250],
])('uses what room there is on %s', (_what, width, height, placeWidth, placeHeight, core) => {
  const room = { width: placeWidth, height: placeHeight, free: placeHeight, above: 0 };
  expect(placeTheButton(new AppResponsive(width, height), room).core).toBeCloseTo(core, 0);
});

// At 220 the middle is 220 - 6 - 96 = 118. At 100 the core stays at 96, so the middle falls back
// to half of `free`.
it.each([
  ['a raised hand takes its words first', 260, { core: 192, middle: 150, below: 'nothing' }],
  ['it moves up and keeps its size', 220, { core: 192, middle: 118, below: 'nothing' }],
  ['as long as there is room above it', 198, { core: 186, middle: 99, below: 'nothing' }],
  ['and only then gets smaller', 150, { core: 138, middle: 75, below: 'nothing' }],
  ['never smaller', 100, { core: 96, middle: 50, below: 'nothing' }],
])('keeps clear of what comes in from below: %s', (_what, free, place) => {
  const [width, height] = [360, 300];
  const window = new AppResponsive(390, 664);
  expect(placeTheButton(window, { width, height, free: height, above: 0 }).below).toBe('aCaption');
  expect(placeTheButton(window, { width, height, free, above: 0 })).toMatchObject(place);
});

it('keeps its size below a notice that must be read, as long as there is room', () => {
  const core = (height: number, bars: number) =>
    placeTheButton(new AppResponsive(360, 640), { width: 332, height, free: height, above: 0 }, bars).core;
  // Height and bars add up to 294 each time, so 294 * 0.64 gives 188 until `free` allows only 160
  // - 12 = 148.
  expect([core(294, 0), core(245, 49), core(160, 134)].map(Math.round)).toEqual([188, 188, 148]);
});

it('moves aside where the small buttons beside it need a second column', () => {
  const place = (free: number) =>
    placeTheButton(new AppResponsive(360, 640), { width: 332, height: 294, free, above: 0 });
  expect(place(190)).toMatchObject({ core: 178, centre: 166 });
  // Below 190 the second column takes 96: 332 - 96 - 85 = 151. At 150 the smaller core fits beside
  // it at the centre again.
  expect(place(182)).toMatchObject({ core: 170, centre: 151 });
  expect(place(150)).toMatchObject({ core: 138, centre: 166 });
});

// In the last row the least core wins over `above`: its top lies at 102 - 48 = 54, not 72.
it.each([
  ['moves down', 300, { core: 192, middle: 168 }],
  ['gets smaller where the news leave no room', 190, { core: 118, middle: 131 }],
  ['never smaller than a finger needs', 150, { core: 96, middle: 102 }],
])('keeps clear of the open quick controls above it: %s', (_what, free, place) => {
  const room = { width: 360, height: 300, free, above: 72 };
  expect(placeTheButton(new AppResponsive(390, 664), room)).toMatchObject(place);
});

it('takes little of a map', () => {
  expect(pressableDiameter(new AppResponsive(390, 844))).toBeCloseTo(90.5, 1);
});

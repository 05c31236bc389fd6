import { expect, it } from 'vitest';
import { AppResponsive } from '../../ui/layout/AppResponsive.ts';
import { pressableDiameter, talkButtonSize, talkButtonZoom } from './talkButtonSize.ts';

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

it.each([
  ['a phone', 390, 844, 362, 518, 210],
  ['a low phone', 320, 568, 292, 242, 155],
  ['a watch', 240, 240, 224, 151, 109],
  ['a desktop', 1440, 900, 620, 574, 250],
])('uses what room there is on %s', (_what, width, height, placeWidth, placeHeight, core) => {
  const window = new AppResponsive(width, height);
  const zoom = talkButtonZoom(window, new AppResponsive(placeWidth, placeHeight));
  expect(zoom * talkButtonSize(window, 'theWholeScreen').core).toBeCloseTo(core, 0);
});

it('takes little of a map', () => {
  expect(pressableDiameter(new AppResponsive(390, 844))).toBeCloseTo(90.5, 1);
});

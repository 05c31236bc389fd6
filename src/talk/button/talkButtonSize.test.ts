import { expect, it } from 'vitest';
import { AppResponsive } from '../../ui/layout/AppResponsive.ts';
import { pressableDiameter, talkButtonSize } from './talkButtonSize.ts';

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

it('takes little of a map', () => {
  expect(pressableDiameter(new AppResponsive(390, 844))).toBeCloseTo(90.5, 1);
});

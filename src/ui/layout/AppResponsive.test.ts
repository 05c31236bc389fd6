/*
 * Pins the widths at which the layout changes, and the room that a round face leaves to a band.
 */
import { expect, it } from 'vitest';
import { AppResponsive } from './AppResponsive.ts';
import { roundSafeWidth } from './roundSafeWidth.ts';

// Each limit is tried on both sides. Size class and navigation change apart from each other: at
// 900 the dock gives way to the rail, while the class stays medium until 1024.
it.each([
  [299, 'watch', 'watchMenu', 8],
  [300, 'compact', 'bottomDock', 14],
  [599, 'compact', 'bottomDock', 14],
  [600, 'medium', 'bottomDock', 18],
  [899, 'medium', 'bottomDock', 18],
  [900, 'medium', 'rail', 18],
  [1023, 'medium', 'rail', 18],
  [1024, 'expanded', 'rail', 24],
  [1199, 'expanded', 'rail', 24],
  [1200, 'expanded', 'sidebar', 24],
  [1439, 'expanded', 'sidebar', 24],
  [1440, 'wide', 'sidebar', 24],
])('a window %i wide is %s and is steered by the %s', (width, sizeClass, pattern, gutter) => {
  const window = new AppResponsive(width, 800);
  expect([window.sizeClass, window.navigationPattern, window.gutter]).toEqual([sizeClass, pattern, gutter]);
});

it('limits forms and pages from a tablet on', () => {
  const [phone, tablet] = [new AppResponsive(599, 800), new AppResponsive(600, 800)];
  expect([phone.maxFormWidth, phone.maxContentWidth]).toEqual([Infinity, Infinity]);
  expect([tablet.maxFormWidth, tablet.maxContentWidth]).toEqual([760, 1120]);
});

it('keeps a band inside a round face', () => {
  const face = { width: 400, height: 400 };
  expect(roundSafeWidth(face, 190, 210)).toBeCloseTo(367.5, 1);
  // The edge farther from the middle decides. At 40 it is 160 from the centre of a circle with
  // radius 200, where the chord is 2 × √(200² − 160²) = 240; 220.8 is 92 % of that.
  expect(roundSafeWidth(face, 40, 210)).toBeCloseTo(220.8, 1);
  // This band begins at the very top, where the chord has no width.
  expect(roundSafeWidth(face, 0, 60)).toBe(0);
  expect(roundSafeWidth({ width: 400, height: 0 }, 0, 0)).toBe(0);
});

/*
 * Checks the gesture arithmetic with small whole numbers, one case for fingers and one for double
 * taps.
 */
import { expect, it } from 'vitest';
import { afterDoubleTap, afterFingers, freshCrop } from './cropGestures.ts';

const at = (x: number, y: number) => ({ x, y });

it('follows the middle of the fingers, and comes closer as they part', () => {
  const crop = { ...freshCrop, offset: at(5, 0), zoom: 1.5 };
  expect(afterFingers(crop, [at(0, 0)], [at(10, -4)])).toMatchObject({ offset: at(15, -4), zoom: 1.5 });
  // The middle moves from 10 to 20, so the offset goes from 5 to 15; the span doubles from 20 to
  // 40, so the zoom goes from 1.5 to 3.
  const parted = afterFingers(crop, [at(0, 0), at(20, 0)], [at(0, 0), at(40, 0)]);
  expect(parted).toMatchObject({ offset: at(15, 0), zoom: 3 });
});

it('comes closer twice by double taps, then centres the picture and keeps its turn', () => {
  const twice = afterDoubleTap(afterDoubleTap({ offset: at(9, 9), zoom: 1, quarterTurns: 3 }));
  expect(twice.zoom).toBeCloseTo(2.6);
  expect(afterDoubleTap(twice)).toEqual({ ...freshCrop, quarterTurns: 3 });
});

/*
 * Computes the next crop from a gesture, without changing the crop it is given. Nothing is clamped
 * here, so a result may lie out of range until the crop sheet clamps it.
 */
import type { PictureCrop } from '../../media/preparing/PictureCrop.ts';

export interface Point {
  readonly x: number;
  readonly y: number;
}

export const freshCrop: PictureCrop = { offset: { x: 0, y: 0 }, zoom: 1, quarterTurns: 0 };

/** One finger moves the picture; two move it and bring it closer. */
export function afterFingers(crop: PictureCrop, from: readonly Point[], to: readonly Point[]): PictureCrop {
  const [start, now] = [middleOf(from), middleOf(to)];
  return {
    ...crop,
    offset: { x: crop.offset.x + now.x - start.x, y: crop.offset.y + now.y - start.y },
    zoom: spanOf(from) > 0 ? (crop.zoom * spanOf(to)) / spanOf(from) : crop.zoom,
  };
}

/**
 * Zoom 1 goes to 1.8 and then to 2.6; from 2.4 upwards the next double tap goes back to the centre
 * at zoom 1.
 */
export function afterDoubleTap(crop: PictureCrop): PictureCrop {
  return crop.zoom >= 2.4
    ? { ...freshCrop, quarterTurns: crop.quarterTurns }
    : { ...crop, zoom: crop.zoom + 0.8 };
}

/**
 * Needs at least one point: an empty list divides 0 by 0 and gives NaN.
 */
function middleOf(points: readonly Point[]): Point {
  const mean = (axis: keyof Point) => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return { x: mean('x'), y: mean('y') };
}

/**
 * Fewer than two points span 0, which makes `afterFingers` keep the zoom instead of dividing by
 * zero.
 */
function spanOf([one, other]: readonly Point[]): number {
  return one && other ? Math.hypot(one.x - other.x, one.y - other.y) : 0;
}

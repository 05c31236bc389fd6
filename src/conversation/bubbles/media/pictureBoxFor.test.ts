/*
 * Checks the boxes of pictures and the order of places in an album.
 */
import { expect, it } from 'vitest';
import { albumRows } from './albumRows.ts';
import { pictureBoxFor } from './pictureBoxFor.ts';

// Within 280, the panorama's shape of 3 is held at 2.4, so 280 / 2.4 gives 116.67. The tall one's
// 0.25 is raised to 0.52, and 0.52 * 320 gives 166.4.
it.each([
  ['a square', 500, 500, 280, 280],
  ['a panorama', 3000, 1000, 280, 116.67],
  ['a tall one', 400, 1600, 166.4, 320],
  ['one of unknown size', 0, 900, 280, 210],
])('gives %s its box', (_what, pixelsWide, pixelsHigh, width, height) => {
  expect(pictureBoxFor(pixelsWide, pixelsHigh, 280)).toEqual({
    width: expect.closeTo(width),
    height: expect.closeTo(height),
  });
});

it('places each picture of an album once and in order, ten at most', () => {
  for (let count = 0; count <= 12; count++) {
    expect(albumRows(count).flat()).toEqual([...Array(Math.min(count, 10)).keys()]);
  }
  expect(albumRows(3)).toEqual([[0], [1, 2]]);
});

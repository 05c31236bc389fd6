/*
 * Checks the row layout by the rounded sizes it gives for known aspects and widths.
 */
import { expect, it } from 'vitest';
import { PackedIntoRows } from './PackedIntoRows.ts';

const sizes = (aspects: number[], width: number) =>
  PackedIntoRows.pack(aspects, width).map((row) =>
    row.map(({ index, width, height }) => `${index}: ${width.toFixed(1)}x${height.toFixed(1)}`),
  );

it('fills rows of at most four, and leaves a short last row unstretched', () => {
  // Four squares are stretched to (1000 - 9) / 4 = 247.75. The fifth alone fills less than 70% of
  // the width and keeps the target height of 210.
  expect(sizes([1, 1, 1, 1, 1], 1000)).toEqual([
    [0, 1, 2, 3].map((at) => `${at}: 247.8x247.8`),
    ['4: 210.0x210.0'],
  ]);
  expect(sizes([1], 0)).toEqual([]);
});

it('tames panoramas and pictures without a size', () => {
  expect(sizes([10, 2.4], 1000)).toEqual([['0: 498.5x207.7', '1: 498.5x207.7']]);
  expect(sizes([0, Number.NaN], 300)).toEqual([['0: 100.0x100.0', '1: 100.0x100.0']]);
});

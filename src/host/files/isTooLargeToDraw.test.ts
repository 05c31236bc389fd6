import { expect, it } from 'vitest';
import { imagesInTest } from './imagesInTest.fixture.ts';
import { isTooLargeToDraw } from './isTooLargeToDraw.ts';

it('knows a picture that would take too much by its size once it is unpacked', async () => {
  const isTooLarge = (side: number) => {
    imagesInTest.side = side;
    return isTooLargeToDraw(new Blob(['31 KB']), 16);
  };
  expect([await isTooLarge(4000), await isTooLarge(4001)]).toEqual([false, true]);
});

it('knows a photo that would be drawn thousands of times', async () => {
  imagesInTest.side = 100;
  // A note that looks like scans, a scan with an escaped 0xff and a point to restart from, and the end of the picture.
  const note = [0xff, 0xe1, 0, 6, 0xff, 0xda, 0xff, 0xda];
  const scan = [0xff, 0xda, 0, 3, 1, 7, 0xff, 0, 9, 0xff, 0xd0, 8];
  const end = [0xff, 0xd9];
  const isTooLarge = (...parts: number[][]) =>
    isTooLargeToDraw(new Blob([Uint8Array.from([0xff, 0xd8, ...parts.flat()])]), 16);
  const scans = (count: number) => Array.from({ length: count }, () => scan);
  expect(await isTooLarge(...Array(99).fill(note), ...scans(10), end, ...scans(99))).toBe(false);
  expect(await isTooLarge(note, ...scans(51), end)).toBe(true);
});

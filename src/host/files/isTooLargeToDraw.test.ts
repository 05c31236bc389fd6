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

it.each([
  ['<path fill="url(#sky)" d="M0 0h9v9z"/>', false],
  ['<use href="#a"/>'.repeat(16), false],
  ['<use href="#a"/>'.repeat(17), true],
  ['<image href="data:image/png;base64,AA"/>', true],
  ['<image href="&#100;a&#10;ta:image/png;base64,AA"/>', true],
  ['<style>path { mask: url(\\64 ata:image/png;base64,AA) }</style>', true],
])('takes a drawing with %s for one that could: %s', async (inside, isTooLarge) => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`;
  expect(await isTooLargeToDraw(new Blob([drawing], { type: 'image/svg+xml' }), 16)).toBe(isTooLarge);
});

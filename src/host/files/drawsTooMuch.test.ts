// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { drawsTooMuch } from './drawsTooMuch.ts';

/**
 * 21 letters as text, but 13 in the count that follows references: 9 for the path data and 4 for
 * the shortest tag.
 */
const shape = '<path d="M0 0h9v9z"/>';
const asDrawn = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`;

/** Each level draws the next one so many times. */
const levels = (count: number, level: (id: string, next: string) => string) =>
  Array.from({ length: count }, (_, n) => level(`l${n}`, `#l${n + 1}`)).join('') +
  `<g id="l${count}">${shape}</g>`;

// These stay below the limit of 300,000 even when written out. 5000 shapes count 5000 × 13 =
// 65,000, and 200 copies of one shape about 200 × 24 = 4800.
it.each([
  ['a sky with colours', `<path fill="url(#sky)" d="M0 0h9v9z"/><linearGradient id="sky"/>`],
  ['thousands of shapes', shape.repeat(5000)],
  ['many copies of one shape', `<g id="a">${shape}</g>${'<use href="#a"/>'.repeat(200)}`],
  [
    'many parts within one outline',
    `<clipPath id="a">${shape}</clipPath>${'<g clip-path="url(#a)"/>'.repeat(200)}`,
  ],
  [
    'a face of many parts, each with its own mask',
    Array.from(
      { length: 9 },
      (_, n) => `<mask id="m${n}">${shape.repeat(5)}</mask><g mask="url(#m${n})">${shape.repeat(60)}</g>`,
    ).join(''),
  ],
])('draws %s', (_what, inside) => {
  expect(drawsTooMuch(asDrawn(inside))).toBe(false);
});

// Each case is meant for a certain check. 20,000 shapes are 420,000 letters and fail on length
// alone. The thousands of copies are only some 270,000 letters, so the count has to find their
// 9000 × 6000 shapes. Twelve levels of four make 4^12, nearly 17 million, and what draws itself
// has no end: the count stops both as soon as it passes the limit. Markers, tiles and pictures are
// refused by their words before anything is parsed.
it.each([
  ['more shapes than any face has', shape.repeat(20_000)],
  ['copies of copies', levels(12, (id, next) => `<g id="${id}">${`<use href="${next}"/>`.repeat(4)}</g>`)],
  [
    'masks within masks, in a kilobyte',
    levels(12, (id, next) => `<mask id="${id}">${`<g mask="url(${next})"/>`.repeat(4)}</mask>`),
  ],
  [
    'masks with a name that is written in another way',
    levels(12, (id, next) => `<mask id="${id}">${`<g mask="url(#%6C${next.slice(2)})"/>`.repeat(4)}</mask>`),
  ],
  ['masks by a style', '<style><![CDATA[#a * { mask: url(#b) } #b * { mask: url(#c) }]]></style>'],
  ['what a name hides', `<g id="a)">${shape}</g><use href="#a)"/>`],
  [
    'thousands of copies of thousands',
    `<g id="a">${shape.repeat(6000)}</g>${'<use href="#a"/>'.repeat(9000)}`,
  ],
  ['what draws itself', '<g id="a"><use href="#a"/></g>'],
  ['a shape at each corner', '<marker id="a"/>'],
  ['tiles', '<svg:pattern xmlns:svg="http://www.w3.org/2000/svg" id="a"/>'],
  ['a picture', '<image href="data:image/png;base64,AA"/>'],
  ['a picture that hides', '<image href="&#100;a&#10;ta:image/png;base64,AA"/>'],
  ['a picture that hides in a style', '<style>path { mask: url(\\64 ata:image/png;base64,AA) }</style>'],
])('does not draw %s', (_what, inside) => {
  expect(drawsTooMuch(asDrawn(inside))).toBe(true);
});

import { expect, it } from 'vitest';
import { findNewerStyles } from './findNewerStyles.ts';

it('names what came after the given Chromium, unless its presence is asked for', () => {
  const sheet = `
    .old { top: 1px; color: color-mix(in srgb, red, blue); content: "a;top:anchor(b)" }
    .word { text-wrap: pretty; white-space: nowrap }
    .function { --top: anchor(bottom); &:hover { height: round(down, 34dvh, 1lh) } }
    @supports (top: anchor(bottom)) { @media (width < 300px) { .asks { top: anchor(bottom) } } }
    .property { reading-flow: normal }
  `;
  // In the order of the sheet. The `anchor()` found is the one in `--top`, as custom properties
  // have their functions checked too.
  expect(findNewerStyles(sheet, 116)).toEqual([
    'text-wrap: pretty, which came with Chromium 117',
    'anchor(), which came with Chromium 125',
    'round(), which came with Chromium 125',
    'reading-flow, which came with Chromium 137',
  ]);
});

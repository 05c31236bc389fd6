/*
 * Pins the exact strings that the colour rules return for light grounds, and that the dark side of
 * a themed colour stays as given.
 */
import { expect, it } from 'vitest';
import { accentOnLight, appPanelColor, readableAccent } from './colourRules.ts';

it.each([
  ['a pale yellow becomes a strong dark one', '#fff59d', 'hsl(53.9 100% 34%)'],
  ['a dull blue gains colour', '#8a93a8', 'hsl(222 45% 34%)'],
  ['a dark green stays', '#0b5d1e', 'hsl(133.9 78.85% 20.39%)'],
  ['a grey stays grey', '#9e9e9e', 'hsl(0 0% 34%)'],
])('%s on a light ground', (_what, accent, expected) => {
  expect(accentOnLight(accent)).toBe(expected);
});

it('leaves an accent as it is in the dark', () => {
  expect(readableAccent('#fff59d')).toMatch(/, #fff59d\)$/);
});

// 1 - 1.2 would be a share of -20%, which is clamped to 0%.
it('never blends a panel beyond the surface itself', () => {
  expect(appPanelColor({ light: 1.2 })).toContain('#edeff2 0%');
});

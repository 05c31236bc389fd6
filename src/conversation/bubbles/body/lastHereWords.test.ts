/*
 * Checks the warning about an older position against a fixed now, 4 July 2026 at 9:00, including
 * the same day one year earlier.
 */
import { expect, it } from 'vitest';
import { lastHereWords } from './lastHereWords.ts';

it.each([
  [new Date(2026, 6, 4, 8, 5), 'Last here at 08:05.'],
  [new Date(2026, 6, 3, 8, 5), 'Last here at 08:05 on 3/07.'],
  [new Date(2025, 6, 4, 8, 5), 'Last here at 08:05 on 4/07.'],
  [null, 'This is where they last were.'],
])('names the day of a position unless it is today: %s', (at, words) => {
  expect(lastHereWords(at, new Date(2026, 6, 4, 9))).toBe(`Their location was off. ${words}`);
});

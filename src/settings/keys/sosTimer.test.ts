/*
 * Checks for each typed text both the error and the value it settles at, with digits of other
 * scripts among them. A text that is no whole number settles at 5.
 */
import { expect, it } from 'vitest';
import { sosTimer } from './sosTimer.ts';

it.each([
  ['', 'Required', '5'],
  ['1e1', 'Invalid number', '5'],
  ['7.5', 'Invalid number', '5'],
  ['4', 'Range: 5–60 seconds', '5'],
  ['61', 'Range: 5–60 seconds', '60'],
  ['030', null, '30'],
  ['۳۰', null, '30'],
  ['٣٠', null, '30'],
  ['３０', null, '30'],
])('takes the typed "%s"', (text, error, settled) => {
  expect([sosTimer.errorOf(text), sosTimer.settle(text)]).toEqual([error, settled]);
});

/*
 * Checks how a Range header becomes first and last byte positions in a file of 1000 bytes, and
 * which headers give null, the whole file.
 */
import { expect, it } from 'vitest';
import { rangeOf } from './rangeOf.ts';

it.each([
  ['bytes=0-', { first: 0, last: 999 }],
  ['bytes=0-0', { first: 0, last: 0 }],
  ['bytes=-500', { first: 500, last: 999 }],
  ['bytes=-5000', { first: 0, last: 999 }],
  ['bytes=900-5000', { first: 900, last: 999 }],
  ['bytes=2000-3000', null],
  ['bytes=500-100', null],
  ['bytes=0-10,20-30', null],
  ['bytes=-', null],
  [null, null],
])('reads %s of a thousand bytes', (header, range) => {
  expect(rangeOf(header, 1000)).toEqual(range);
});

/*
 * Checks which spellings parseIsoDate accepts, which instant they give, and that the rest becomes
 * null.
 */
import { expect, it } from 'vitest';
import { parseIsoDate } from './isoDate.ts';

it.each([
  ['2026-02-28T10:00:00Z', '2026-02-28T10:00:00.000Z'],
  [' 2026-02-28T10:00:00.123456-03:30 ', '2026-02-28T13:30:00.123Z'],
  ['2026-02-28 10:00:00+02', '2026-02-28T08:00:00.000Z'],
  ['2026-02-28T10:00+0200', '2026-02-28T08:00:00.000Z'],
])('reads %s', (text, expected) => {
  // The fraction is cut to milliseconds, not rounded, and 10:00 at -03:30 is 13:30 in UTC.
  expect(parseIsoDate(text)?.toISOString()).toBe(expected);
});

it("takes a time without a zone as the device's own, also for a bare date", () => {
  // Months count from 0 here, so 6 is July.
  expect(parseIsoDate('2026-07-01T10:30')).toEqual(new Date(2026, 6, 1, 10, 30));
  expect(parseIsoDate('2026-07-01')).toEqual(new Date(2026, 6, 1));
});

it.each([
  '',
  '1',
  'tomorrow',
  '2026-02-30T10:00:00Z',
  '2026-13-01',
  '2026-02-28T25:00Z',
  '2026-02-28T10:00+99:00',
])('refuses "%s"', (text) => {
  expect(parseIsoDate(text)).toBeNull();
});

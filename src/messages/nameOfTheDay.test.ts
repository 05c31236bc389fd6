/*
 * Holds the clock at 00:10, where only calendar days give the right name: 23:59 is eleven minutes
 * ago and yet yesterday.
 */
import { expect, it } from 'vitest';
import { nameOfTheDay } from './nameOfTheDay.ts';

it.each([
  ['2026-03-30T00:00', 'Today'],
  ['2026-03-29T23:59', 'Yesterday'],
  ['2026-03-28T23:59', 'Saturday'],
  ['2026-03-24T00:00', 'Tuesday'],
  ['2026-03-23T23:59', 'March 23'],
  ['2026-03-31T08:00', 'March 31'],
  ['2025-03-30T08:00', 'March 30, 2025'],
])('calls %s %s just after a midnight', (at, name) => {
  expect(nameOfTheDay(new Date(at), new Date('2026-03-30T00:10'))).toBe(name);
});

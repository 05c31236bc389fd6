/*
 * Checks each form that the time of a last message can take.
 */
import { expect, it } from 'vitest';
import { relativeChatTime } from './relativeChatTime.ts';

it('tells the time today, the weekday for a week, and then the date', () => {
  // Months count from 0, so this is Saturday 15 March 2025, 10:00. The last time below is 7 days
  // and 22 hours earlier, just past the week.
  const now = new Date(2025, 2, 15, 10);
  const times = [null, new Date(2025, 2, 15, 9, 5), new Date(2025, 2, 14, 23), new Date(2025, 2, 7, 12)];
  expect(times.map((time) => relativeChatTime(time, now))).toEqual(['', '09:05', 'Fri', '2025/03/07']);
});

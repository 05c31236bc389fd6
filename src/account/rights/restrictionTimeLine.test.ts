/*
 * Pins the wording of the time left at the edges of its rounding, and the cases without a
 * countdown: ended, permanent and no end given.
 */
import { expect, it } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ActiveRestriction } from './ActiveRestriction.ts';
import { restrictionTimeLine } from './restrictionTimeLine.ts';

/**
 * Without an offset, Date reads this as local time, which is also what the line is formatted in.
 */
const now = new Date('2030-07-03T15:00:00').getTime();

function lineFor(end: string | null, permanent = false): string | null {
  const restriction = ActiveRestriction.fromJson({ level: 'red', permanent, ends_at: end });
  // Newer locale data puts a narrow no-break space before AM and PM, so it is made a plain one.
  return restriction && (restrictionTimeLine(restriction, now)?.replaceAll('\u202F', ' ') ?? null);
}

it.each([
  ['2030-07-03T15:00:30', 'Until Jul 3, 2030 at 3:00 PM · 1 minute left'],
  ['2030-07-03T15:59:59', 'Until Jul 3, 2030 at 3:59 PM · 59 minutes left'],
  ['2030-07-03T16:00:00', 'Until Jul 3, 2030 at 4:00 PM · 1 hour left'],
  ['2030-07-03T17:59:00', 'Until Jul 3, 2030 at 5:59 PM · 2 hours left'],
  ['2030-07-03T14:59:59', 'This has ended.'],
  [null, null],
])('says of an end at %s: %s', (end, line) => {
  expect(lineFor(end)).toBe(line);
});

it('says that a permanent restriction does not end, whatever end was sent', () => {
  expect(lineFor('2030-07-03T14:00:00', true)).toBe('This does not end.');
});

/*
 * Checks how the server's list of reports is read, from the raw answer to the heading that a card
 * shows.
 */
import { expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { headingOf } from './MyReport.ts';
import { MyReports } from './MyReports.ts';

const listOf = (...reports: unknown[]) => MyReports.parse({ data: { reports } });

it('tells an empty list from an answer without one, and skips what is no report', () => {
  expect([listOf(), listOf('a', null), MyReports.parse({ data: {} })]).toEqual([[], [], null]);
});

// Status is trimmed but compared with its case, so " under_review " is recognised and
// "UNDER_REVIEW" falls back to sent. A blank name gives the general heading, and a date that can't
// be read becomes null.
it.each([
  [{ title: ' Crash ', status: 'resolved', reference: 42 }, 'Crash', { step: 'closed', reference: '42' }],
  [{ kind: 'user', about: 'Ben', status: ' under_review ' }, 'About Ben', { step: 'beingLookedAt' }],
  [
    { kind: 'user', about: ' ', status: 'UNDER_REVIEW', reason: 'abusive_language' },
    'A person',
    { step: 'sent', reason: 'abusive language' },
  ],
  [
    { kind: '', answer: 'Mended', answered_at: 'yesterday' },
    'Something else',
    { answer: 'Mended', answeredAt: null },
  ],
])('reads %j', (json, heading, fields) => {
  expect(listOf(json)).toMatchObject([fields]);
  expect(listOf(json)?.map(headingOf)).toEqual([heading]);
});

/*
 * Checks the functions that put figures and states into words: sizes, lengths, outcomes of calls,
 * dates and restrictions. Where two functions word one value, such as the short and the long form
 * of a size, a row holds both results.
 */
import { expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { callDurationLabel, callOutcomeLabel, parseCallOutcome } from './CallOutcome.ts';
import { capMb, readableDuration } from './ChatAttachment.ts';
import { aMessage } from './ChatMessage.fixture.ts';
import { newestFirst } from './newestFirst.ts';
import { canBeCalled, canBeWrittenTo, readPeerCard, restrictionInWords } from './PeerCard.ts';
import { preciseBytes, readableBytes } from './readableBytes.ts';
import { whenItWasSent } from './whenItWasSent.ts';
import { isOnlyAWordForASystem } from './whoSentIt.ts';

const MB = 1024 * 1024;

// 1536 bytes are 1.5 KB, which the short form rounds to 2. From 10 MB on it drops the decimal
// there too, so 10.4 MB reads "10 MB".
it.each([
  [0, '', '0 B'],
  [1023, '1023 B', '1023 B'],
  [1536, '2 KB', '1.5 KB'],
  [MB, '1 MB', '1.0 MB'],
  [1.5 * MB, '1.5 MB', '1.5 MB'],
  [10.4 * MB, '10 MB', '10.4 MB'],
  [1024 * MB, '1 GB', '1.00 GB'],
])('words %d bytes', (count, short, long) => {
  expect([readableBytes(count), preciseBytes(count)]).toEqual([short, long]);
});

// A limit of 0 gives a picture 25, not its ceiling of 200. The 500 and the 50 are cut to the
// ceilings 200 and 10, and 20 passes as it is.
it("keeps a server's limit under each kind's ceiling", () => {
  expect([capMb('image', 0), capMb('image', 500), capMb('voice', 50), capMb('file', 20)]).toEqual([
    25, 200, 10, 20,
  ]);
});

// Recordings are counted in milliseconds, calls in seconds. A second that is not over is dropped,
// so 3,599,999 ms is still 59:59, and a call of an hour or more loses its seconds.
it('words the length of a recording and of a call', () => {
  expect([0, 7000, 3_599_999, 3_725_000].map(readableDuration)).toEqual(['', '0:07', '59:59', '1:02:05']);
  expect([0, 59, 60, 3599, 3600, 3661].map(callDurationLabel)).toEqual([
    '',
    '59s',
    '1 min',
    '59 min 59s',
    '1h',
    '1h 1m',
  ]);
});

// The server's word is matched with its case: "Missed" is not "missed" and reads as failed on both
// sides.
it.each([
  ['answered', 'Outgoing', 'Incoming'],
  ['declined', 'Declined', 'You declined'],
  ['rejected', 'Declined', 'You declined'],
  ['missed', 'No answer', 'Missed'],
  ['Missed', 'Failed', 'Failed'],
])('tells a call that was %s from both sides', (word, ...labels) => {
  expect(
    [true, false].map((outgoing) => callOutcomeLabel(parseCallOutcome(word, outgoing), outgoing)),
  ).toEqual(labels);
});

it('orders and dates what was shared', () => {
  // Months count from 0, so 2 is March and 11 is December.
  const [lastYear, thisYear] = [new Date(2025, 2, 5, 9, 7), new Date(2026, 11, 24, 18, 0)];
  // Ids 2 and 3 share a time, so the higher id goes first. Id 0 has no time, comes last and shows
  // its "ago" words.
  const shared = [null, lastYear, thisYear, thisYear].map((at, id) => aMessage({ id, at, ago: 'long ago' }));
  expect(newestFirst(shared).map((one) => `${one.id}: ${whenItWasSent(one, thisYear)}`)).toEqual([
    '3: 24 Dec, 18:00',
    '2: 24 Dec, 18:00',
    '1: 5 Mar 2025, 09:07',
    '0: long ago',
  ]);
});

// What is left is rounded up: 5400 s are 1.5 hours and read as 2, and 90,000 s are 25 hours and
// read as 2 days. Once the end has passed only the label remains, yet calls stay barred until the
// record itself says that the restriction is lifted.
it.each([
  [59, 'Yellow for another 1 minute'],
  [3600, 'Yellow for another 1 hour'],
  [5400, 'Yellow for another 2 hours'],
  [90_000, 'Yellow for another 2 days'],
  [-1, 'Yellow'],
])('words a restriction that ends in %d s', (seconds, words) => {
  // The same moment sets the end and words it, so that the time the test takes cannot shift a
  // result.
  const now = new Date();
  const restricted_until = new Date(now.getTime() + seconds * 1000).toISOString();
  const json = { restricted: true, restricted_label: 'Yellow', restricted_from: ['calls'], restricted_until };
  const card = readPeerCard(json) ?? expect.fail('No card.');
  expect([restrictionInWords(card, now), canBeCalled(card), canBeWrittenTo(card)]).toEqual([
    words,
    false,
    true,
  ]);
  const lifted = { ...card, restricted: false };
  expect([restrictionInWords(lifted, now), canBeCalled(lifted)]).toEqual(['', true]);
});

it('knows a name that says no more than "system"', () => {
  const names = [null, ' System   MESSAGES ', 'سیستم', 'پیام‌های سیستم', 'Dispatch system'];
  expect(names.map(isOnlyAWordForASystem)).toEqual([true, true, true, true, false]);
});

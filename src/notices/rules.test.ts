/*
 * Checks when a notice is due, how its JSON is read, which links may be opened and how stopped
 * notices are remembered. The due cases run against a fixed time. The last test works on state
 * shared by the whole module, the current visit among it, and therefore resets the visit when it
 * ends.
 */
import { expect, it, onTestFinished } from 'vitest';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';
import { aNotice } from './aNotice.fixture.ts';
import { NoticeItemEntity } from './NoticeItemEntity.ts';
import { NoticeShowRule } from './NoticeShowRule.ts';
import { aLinkWorthOpening } from './openANoticeLink.ts';

const now = Date.parse('2031-03-05T09:00:00Z');
const inMinutes = (minutes: number) => new Date(now + minutes * 60_000);
/**
 * One showing is used and more remain, so only the gap of ten minutes decides: after 4 minutes it
 * is not due, after 10 it is.
 */
const spaced = { showStyle: 'times', showTimes: 3, showEveryMinutes: 10, shownCount: 1 };

// With `showTimes` 1, a notice shown once is still due and one shown twice is not. The start is
// inclusive and the end exclusive: starting now is due, ending now is not.
it.each<[Partial<NoticeItemEntity>, boolean]>([
  [{ read: true }, true],
  [{ shownCount: 1 }, false],
  [{ showStyle: 'MUST_READ', shownCount: 1 }, false],
  [{ showStyle: ' must_read ', shownCount: 9, read: true }, true],
  [{ showStyle: 'every_open', shownCount: 9 }, true],
  [{ showStyle: 'times', showTimes: 1, shownCount: 1 }, true],
  [{ showStyle: 'times', showTimes: 1, shownCount: 2 }, false],
  [{ ...spaced, lastShownAt: inMinutes(-4) }, false],
  [{ ...spaced, lastShownAt: inMinutes(-10) }, true],
  // The clock has been set back since.
  [{ ...spaced, lastShownAt: inMinutes(1440) }, true],
  [{ startsAt: inMinutes(0) }, true],
  [{ startsAt: inMinutes(1) }, false],
  [{ showStyle: 'must_read', endsAt: inMinutes(0) }, false],
])('%j is due: %s', (notice, isDue) => {
  expect(NoticeShowRule.isDue(aNotice(notice), now)).toBe(isDue);
});

it('reads numbers and times leniently, and flags and texts strictly', () => {
  const json = { show_times: 3.9, show_every_minutes: '4', ends_at: 'soon', speak_requested: 1, author: ' ' };
  expect(NoticeItemEntity.fromJson(json)).toMatchObject({
    showTimes: 3,
    showEveryMinutes: 4,
    endsAt: null,
    speakRequested: false,
    author: null,
  });
  // A numeric id is not turned into text: the whole notice is refused.
  expect(() => NoticeItemEntity.fromJson({ unique_id: 12 })).toThrow(SyntaxError);
});

it('opens web addresses only', () => {
  expect(aLinkWorthOpening(' HTTPS://Example.org/a ')?.href).toBe('https://example.org/a');
  const others = [
    'javascript:alert(1)',
    'mailto:a@example.org',
    'example.org',
    'https:///a',
    'https://',
    null,
  ];
  expect(others.filter(aLinkWorthOpening)).toEqual([]);
});

it('remembers the 200 notices that were stopped last', () => {
  const { heard, wasStopped } = ANoticeThatWasStopped;
  for (let id = 0; id < 200; id++) heard(`n${id}`);
  // "n0" is trimmed and heard again, which makes it the latest; the blank one is ignored. "n200"
  // then exceeds the 200 and pushes out "n1", by now the oldest.
  for (const id of [' n0 ', ' ', 'n200']) heard(id);
  expect(['n0', 'n1', 'n2', 'n200', ''].map(wasStopped)).toEqual([true, false, true, true, false]);
  // On the next account's server, the same id is another notice.
  AccountVisit.current.next(new AccountVisit({ scopeId: 'mei', accountId: 'mei', serverId: 'airport' }));
  onTestFinished(() => AccountVisit.current.next(null));
  expect(wasStopped('n0')).toBe(false);
});

/*
 * Checks which rows a list of messages becomes. Rows are written as short words, and an entry as
 * its ids, with a bracket where a run begins or ends.
 */
import { expect, it } from 'vitest';
import { aMessage } from '../../../messages/ChatMessage.fixture.ts';
import { threadRows } from './threadRows.ts';

it('breaks days and runs, and puts the line between the day and the first new message', () => {
  const at = (time: string) => new Date(`2026-03-${time}`);
  // The last one has no time and counts as sent at 09:00 on the 5th, so no new day begins before
  // it.
  const messages = [
    aMessage({ id: 1, at: at('04T23:58') }),
    aMessage({ id: 2, at: at('04T23:59') }),
    aMessage({ id: 3, at: at('05T00:00'), groupKey: 's1' }),
    aMessage({ id: 4, at: at('05T00:00'), groupKey: 's1' }),
    aMessage({ id: 5, at: at('05T08:00'), kind: 'call' }),
    aMessage({ id: -1, at: null, mine: true }),
  ];
  const rows = threadRows(messages, 4, at('05T09:00')).map((row) => {
    if (row.kind !== 'entry') return row.kind === 'day' ? row.name : row.kind;
    return `${row.firstOfRun ? '(' : ''}${row.entry.messages.map(({ id }) => id)}${row.lastOfRun ? ')' : ''}`;
  });
  // The divider names 4, which shares an entry with 3, so the line stands above both and does not
  // split them.
  expect(rows).toEqual(['Yesterday', '(1', '2)', 'Today', 'newMessages', '(3,4)', 'call', '(-1)']);
});

it('tells how a call went where the server says so', () => {
  const call = { outcome: 'completed', seconds: 187 };
  const rows = threadRows([aMessage({ id: 1, kind: 'call', call })], null, new Date());
  expect(rows.map(({ kind }) => kind)).toEqual(['day', 'entry']);
});

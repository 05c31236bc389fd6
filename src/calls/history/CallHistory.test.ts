/*
 * Tests the paging of CallHistory against a mocked service, and the choice of whom to call back.
 * The mock's answers are used up in order, so each refresh or loadMore that really asks consumes
 * one.
 */
import { expect, it, vi } from 'vitest';
import { CallHistoryCache } from '../CallHistoryCache.ts';
import { callHistoryPageFrom } from '../records/CallHistoryPage.ts';
import { CallLogEntry } from '../records/CallLogEntry.ts';
import { CallHistory } from './CallHistory.ts';
import { whomToCallBack } from './pastCalls.ts';

const page = (calls: object[], next?: number) =>
  callHistoryPageFrom({ calls, next_before_id: next, has_more: next !== undefined });

it('keeps its older pages through refreshes and failures, and lists no call twice', async () => {
  const call = (call_id: string, outcome = call_id) => ({ call_id, outcome });
  const withoutAnId = { peer_id: 4, outcome: 'x' };
  const ask = vi
    .fn()
    .mockResolvedValueOnce(page([call('b'), withoutAnId], 2))
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce(page([call('a')]))
    .mockResolvedValueOnce(page([call('c'), call('b', 'ended'), withoutAnId], 2))
    .mockResolvedValue(null);
  const cache = new CallHistoryCache();
  const history = new CallHistory({ history: ask }, cache);
  await history.refresh();
  // The second of the two returns at once, as the first is still loading. The first gets null, so
  // the cursor stays at 2 and the next loadMore asks for 2 again.
  await Promise.all([history.loadMore(), history.loadMore()]);
  await history.loadMore();
  await history.refresh();
  // Page 'a' named no further page, so this asks nothing, though the refresh before it brought a
  // page that names 2.
  await history.loadMore();
  await history.refresh();
  expect(ask.mock.calls).toEqual([[], [2], [2], [], []]);
  // A new history on the same cache starts from what the last successful refresh wrote, older
  // pages included.
  const { entries } = new CallHistory({ history: ask }, cache).state.value;
  expect(entries).toMatchObject([{ outcome: 'c' }, { outcome: 'ended' }, { outcome: 'x' }, { outcome: 'a' }]);
});

it('does not take calls that can not be had for none', async () => {
  const ask = vi.fn().mockResolvedValueOnce(null).mockResolvedValue(page([]));
  const history = new CallHistory({ history: ask }, new CallHistoryCache());
  await history.refresh();
  expect(history.state.value.entries).toBe('notNow');
  await history.refresh();
  expect(history.state.value.entries).toEqual([]);
});

const group = { kind: 'group', peers: [2, 3, 4].map((user_id) => ({ user_id })) };

// Of the group's three, one blocked leaves two, which still make a group; two blocked leave one,
// and nobody is rung.
it.each([
  [{ peer_id: 2 }, '', [], [2]],
  [{ peer_id: 2 }, 'call_start', [], []],
  [{ peer_id: 2 }, '', [2], []],
  [{ peer_id: 0 }, '', [], []],
  [group, '', [3], [2, 4]],
  [group, '', [3, 4], []],
  [group, 'group_call', [], []],
])('calls back %j, without the right "%s" and with %j blocked: %j', (json, refused, blocked, rung) => {
  const rights = { allows: (right: string) => right !== refused };
  expect(whomToCallBack(CallLogEntry.fromJson(json), rights, new Set(blocked))).toEqual(rung);
});

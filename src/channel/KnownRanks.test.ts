/*
 * Checks that `changes` counts only real news, on the one shared instance.
 */
import { expect, it } from 'vitest';
import { KnownRanks } from './KnownRanks.ts';

it('KnownRanks tells of news only, and forgets them with the account', async () => {
  const ranks = KnownRanks.instance;
  ranks.remember(7, 12, 0);
  // Not counted: 12 was already kept as 10, so this is the same rank again.
  ranks.remember(7, 10, null);
  ranks.remember(7, null, 3);
  ranks.remember(7, 0, 3);
  ranks.remember(0, 4, 4);
  expect([ranks.changes.value, ranks.rankOf(7), ranks.teamRankOf(7), ranks.rankOf(0)]).toEqual([
    1,
    10,
    null,
    null,
  ]);
  ranks.remember(7, 10, 3);
  expect([ranks.changes.value, ranks.teamRankOf(7)]).toEqual([2, 3]);

  ranks.clear();
  // Nothing is left to clear, so this is not counted.
  ranks.clear();
  expect([ranks.changes.value, ranks.rankOf(7)]).toEqual([3, null]);
});

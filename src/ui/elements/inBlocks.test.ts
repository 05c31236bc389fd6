/*
 * Checks that inBlocks keeps rows in their blocks while the list around them changes, and that no
 * block grows too large.
 */
import { expect, it } from 'vitest';
import { type Block, inBlocks, rowsInABlock } from './inBlocks.ts';

type Row = { key: string };
const keyOf = ({ key }: Row) => key;

/**
 * `to` is left out: 100 to 160 gives 60 rows, thus three blocks of 20.
 */
const rows = (from: number, to: number): Row[] =>
  Array.from({ length: to - from }, (_, place) => ({ key: String(from + place) }));
const blockOf = (blocks: readonly Block<Row>[], row: Row) =>
  blocks.find((block) => block.rows.some(({ key }) => key === row.key))?.key;

// The last case names row 100, which may change its block: its old one is already opened by row
// 101, so at the end it starts a new one.
it.each([
  ['the oldest go and new ones come', rows(125, 230)],
  ['older ones come', rows(55, 160)],
  ['one comes into a full block', [...rows(100, 110), { key: 'new' }, ...rows(110, 160)]],
  ['the first of a block is deleted', [...rows(100, 120), ...rows(121, 160)]],
  ['somebody comes back at the end', [...rows(101, 160), ...rows(100, 101)], '100'],
])('leaves each row in its block when %s', (_, now, moved = '') => {
  const before = inBlocks(rows(100, 160), [], keyOf);
  const after = inBlocks(now, before, keyOf);
  expect(after.flatMap((block) => block.rows)).toEqual(now);
  expect(new Set(after.map(({ key }) => key)).size).toBe(after.length);
  // One more than 20, for the row that is put into a full block.
  expect(Math.max(...after.map((block) => block.rows.length))).toBeLessThanOrEqual(rowsInABlock + 1);
  for (const row of now.filter((row) => blockOf(before, row) && row.key !== moved))
    expect(blockOf(after, row)).toBe(blockOf(before, row));
});

// The search leaves 60 rows in three blocks. Row 0 and row 95 share one, so without a limit it
// would take in everything between them.
it('keeps its blocks small when a search is cleared', () => {
  const found = rows(0, 300).filter((_, place) => place % 5 === 0);
  const all = inBlocks(rows(0, 300), inBlocks(found, [], keyOf), keyOf);
  expect(Math.max(...all.map((block) => block.rows.length))).toBeLessThanOrEqual(2 * rowsInABlock);
});

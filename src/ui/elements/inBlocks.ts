export interface Block<Row> {
  readonly key: number;
  readonly rows: readonly Row[];
}

export const rowsInABlock = 20;

/**
 * Cuts a list into blocks of neighbouring rows. A row stays in the block that it had before, whatever comes or goes
 * around it: in another it would be made anew, and lose the focus and what it plays. Only one that moves far goes along.
 */
export function inBlocks<Row>(
  rows: readonly Row[],
  before: readonly Block<Row>[],
  keyOf: (row: Row) => string | number,
): readonly Block<Row>[] {
  const blockOf = new Map(before.flatMap((block) => block.rows.map((row) => [keyOf(row), block.key])));
  const known = rows.map((row) => blockOf.get(keyOf(row)));
  const taken = new Set<number>();
  let highest = Math.max(0, ...before.map(({ key }) => key));
  const blocks: { key: number; rows: Row[] }[] = [];
  for (const [place, row] of rows.entries()) {
    const open = blocks.at(-1);
    const own = known[place];
    const isSettled = own !== undefined && !taken.has(own);
    const isWithin =
      open &&
      open.rows.length < 2 * rowsInABlock &&
      known.slice(place, place + rowsInABlock).includes(open.key);
    const fitsIn = open && !isSettled && open.rows.length < rowsInABlock;
    if (isWithin || fitsIn) open.rows.push(row);
    else {
      const key = isSettled ? own : ++highest;
      taken.add(key);
      blocks.push({ key, rows: [row] });
    }
  }
  return blocks;
}

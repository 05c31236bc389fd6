export interface Block<Row> {
  readonly key: number;
  readonly rows: readonly Row[];
}

export const rowsInABlock = 20;

/**
 * Cuts a list into blocks of neighbouring rows. A row stays in the block that it had before, whatever comes or goes
 * around it: in another it would be made anew, and lose the focus and what it plays.
 */
export function inBlocks<Row extends { readonly key: string }>(
  rows: readonly Row[],
  before: readonly Block<Row>[],
): readonly Block<Row>[] {
  const blockOf = new Map(before.flatMap((block) => block.rows.map(({ key }) => [key, block.key])));
  const endOf = new Map(rows.map(({ key }, place) => [blockOf.get(key), place]));
  let highest = Math.max(0, ...before.map(({ key }) => key));
  const blocks: { key: number; rows: Row[] }[] = [];
  for (const [place, row] of rows.entries()) {
    const known = blockOf.get(row.key);
    const open = blocks.at(-1);
    const isWithin = open && place <= (endOf.get(open.key) ?? -1);
    const fitsIn = open && known === undefined && open.rows.length < rowsInABlock;
    if (isWithin || fitsIn) open.rows.push(row);
    else blocks.push({ key: known ?? ++highest, rows: [row] });
  }
  return blocks;
}

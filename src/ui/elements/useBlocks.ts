import { useRef } from 'react';
import { type Block, inBlocks } from './inBlocks.ts';

/** For a long list: the browser passes over a block that is far from the screen, and asks of no single row where it is. */
export function useBlocks<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => string | number,
): readonly Block<Row>[] {
  const blocks = useRef<readonly Block<Row>[]>([]);
  blocks.current = inBlocks(rows, blocks.current, keyOf);
  return blocks.current;
}

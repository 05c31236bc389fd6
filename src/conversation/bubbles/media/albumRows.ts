/** How many pictures stand in each row, by the size of the album. */
const rowLengths = [
  [],
  [1],
  [2],
  [1, 2],
  [2, 2],
  [2, 3],
  [3, 3],
  [3, 2, 2],
  [3, 3, 2],
  [3, 3, 3],
  [3, 3, 2, 2],
];

/** The places of an album's pictures, row by row. It holds ten at most. */
export function albumRows(count: number): number[][] {
  let next = 0;
  const lengths = rowLengths[Math.min(count, rowLengths.length - 1)] ?? [];
  return lengths.map((length) => Array.from({ length }, () => next++));
}

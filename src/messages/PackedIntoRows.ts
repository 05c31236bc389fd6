/** One picture in its row. `index` is its place in the list that was packed. */
export interface PackedPicture {
  readonly index: number;
  readonly width: number;
  readonly height: number;
}

const gap = 3;
const mostInARow = 4;

/** Lays pictures out in rows that fill the width, each keeping its shape. */
export const PackedIntoRows = {
  rowHeightFor: (width: number): number => within(width / 3, 90, 210),

  /** An aspect is a picture's width divided by its height. */
  pack(aspects: readonly number[], width: number): PackedPicture[][] {
    if (width <= 0) return [];
    const target = PackedIntoRows.rowHeightFor(width);
    const rows: PackedPicture[][] = [];
    let row: { index: number; aspect: number }[] = [];
    for (const [index, given] of aspects.entries()) {
      row.push({ index, aspect: Number.isFinite(given) && given > 0 ? within(given, 0.45, 2.4) : 1 });
      const sum = row.reduce((total, { aspect }) => total + aspect, 0);
      const gaps = gap * (row.length - 1);
      const natural = sum * target + gaps;
      const isLast = index === aspects.length - 1;
      if (natural < width && row.length < mostInARow && !isLast) continue;
      // A short last row is not stretched: one picture would fill the screen.
      const height = isLast && natural < 0.7 * width ? target : Math.max(1, width - gaps) / sum;
      rows.push(row.map((one) => ({ index: one.index, width: one.aspect * height, height })));
      row = [];
    }
    return rows;
  },
};

function within(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}

import type { ReactNode } from 'react';
import styles from './AlbumGrid.module.css';
import { albumRows } from './albumRows.ts';

const gap = 2;

/** Lays an album's tiles out in rows: squares side by side, or a wide one alone. Each fills its place. */
export function AlbumGrid({ width, tiles }: { width: number; tiles: readonly ReactNode[] }) {
  const heightOf = ({ length }: number[]) =>
    length > 1 ? (width - (length - 1) * gap) / length : width * 0.56;
  return (
    <div className={styles.album} style={{ width, gap }}>
      {albumRows(tiles.length).map((row) => (
        <div key={row[0]} className={styles.row} style={{ height: heightOf(row) }}>
          {row.map((place) => tiles[place])}
        </div>
      ))}
    </div>
  );
}

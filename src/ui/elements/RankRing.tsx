import type { CSSProperties, ReactNode } from 'react';
import styles from './RankRing.module.css';
import { rankColour } from './rankLook.ts';

interface RankRingProps {
  /** Width and height in pixels, the ring included. */
  size: number;
  rank: number;
  teamRank?: number | null;
  ringWidth?: number;
  /** The person's picture. */
  children: ReactNode;
}

const firstPrecious = 8;

/** A ring in the colour of somebody's rank. It shines for the highest ranks, their team's among them. */
export function RankRing({ size, rank, teamRank, ringWidth, children }: RankRingProps) {
  const width = ringWidth ?? Math.max(1.5, size * 0.055);
  const look = { '--size': `${size}px`, '--width': `${width}px`, '--rank': rankColour(rank) };
  return (
    <span
      className={styles.ring}
      style={look as CSSProperties}
      data-precious={Math.max(rank, teamRank ?? 0) >= firstPrecious || undefined}
    >
      <span className={styles.face}>{children}</span>
    </span>
  );
}

import type { CSSProperties } from 'react';
import styles from './RankBadge.module.css';
import { rankColour, shownRank } from './rankLook.ts';

interface RankBadgeProps {
  rank: number;
  /** Whose rank it is, where it is not the person's own. */
  prefix?: string;
}

/** Somebody's rank from 1 to 10, in its colour. */
export function RankBadge({ rank, prefix = '' }: RankBadgeProps) {
  return (
    <span className={styles.badge} style={{ '--rank': rankColour(rank) } as CSSProperties}>
      {`${prefix} Rank ${shownRank(rank)}`.trim()}
    </span>
  );
}

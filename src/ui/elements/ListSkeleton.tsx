import { t } from '../texts/PttLocalizations.ts';
import styles from './ListSkeleton.module.css';

interface ListSkeletonProps {
  rows: number;
  /** A round placeholder before the lines, for lists of people. */
  avatars?: boolean;
  /** As high as its rows; otherwise it fills the room it has. */
  shrinks?: boolean;
  padding?: string;
}

// How much of the room the first line of a row takes. Lines of different lengths look like words.
const widths = [62, 48, 72, 55, 66];

/** Stands where a list will be, while it is fetched. */
export function ListSkeleton({ rows, avatars = false, shrinks = false, padding }: ListSkeletonProps) {
  return (
    <div
      className={`${styles.list} ${shrinks ? '' : styles.filling}`}
      data-testid="list-skeleton"
      role="status"
      style={{ padding }}
    >
      <span className="visually-hidden">{t('loading')}</span>
      {Array.from({ length: rows }, (_, row) => {
        const width = widths[row % widths.length] ?? 0;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all the same and never move
          <div key={row} className={styles.row}>
            {avatars && <div className={`${styles.shimmer} ${styles.avatar}`} />}
            <div className={styles.lines}>
              <div className={styles.shimmer} style={{ width: `${width}%` }} />
              <div className={`${styles.shimmer} ${styles.second}`} style={{ width: `${width * 0.7}%` }} />
            </div>
          </div>
        );
      })}
    </div>
  );
}

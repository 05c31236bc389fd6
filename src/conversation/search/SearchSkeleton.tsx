import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './SearchSkeleton.module.css';

/** Stands where results will be, while a search runs. */
export function SearchSkeleton({ rows }: { rows: number }) {
  return (
    <div role="status">
      <span className="visually-hidden">{t('loading')}</span>
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all the same and never move
        <div key={row} className={styles.row}>
          <span className={styles.square} />
          <span className={styles.first} />
          <span className={styles.second} />
        </div>
      ))}
    </div>
  );
}

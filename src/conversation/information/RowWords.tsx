/*
 * Draws a row's title, set apart so that its writing direction does not disturb the rest, and its
 * details joined by dots: 'Ada', '' and 'Monday' give "Ada · Monday".
 */
import styles from './rows.module.css';

interface RowWordsProps {
  title: string;
  /** Empty ones are left out. */
  details: readonly string[];
  isLink?: boolean;
}

export function RowWords({ title, details, isLink = false }: RowWordsProps) {
  return (
    <span className={styles.words}>
      <bdi data-link={isLink || undefined}>{title}</bdi> <small>{details.filter(Boolean).join(' · ')}</small>
    </span>
  );
}

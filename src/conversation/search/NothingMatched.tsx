/*
 * Tells in a status note that a search found nothing, quoting the trimmed query, with an optional
 * hint below. The query sits in a bdi so that right-to-left words leave the sentence around them
 * in order.
 */
import NothingIcon from '~icons/material-symbols/search-off-rounded';
import styles from './NothingMatched.module.css';

interface NothingMatchedProps {
  query: string;
  /** Where it was looked for, as it follows "Nothing in". */
  place: string;
  hint?: string;
}

export function NothingMatched({ query, place, hint }: NothingMatchedProps) {
  return (
    <div className={styles.note} role="status">
      <NothingIcon aria-hidden="true" />
      <p className={styles.sentence}>
        Nothing in {place} matches "<bdi>{query.trim()}</bdi>".
      </p>
      {hint && <p className={styles.hint}>{hint}</p>}
    </div>
  );
}

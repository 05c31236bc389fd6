import { Spinner } from '../../ui/controls/Spinner.tsx';
import styles from './WhatWasFoundHeader.module.css';

interface WhatWasFoundHeaderProps {
  title: string;
  count: number;
  loading: boolean;
  /** What is counted, in the singular. Without one the number stands alone. */
  noun?: string;
  countKey?: string;
}

/** The heading over one kind of search results. */
export function WhatWasFoundHeader({ title, count, loading, noun, countKey }: WhatWasFoundHeaderProps) {
  return (
    <div className={styles.header}>
      <h2 className={styles.title}>{title}</h2>
      {loading && <Spinner />}
      {!loading && count > 0 && (
        <span className={styles.count} data-testid={countKey}>
          {noun ? `${count} ${noun}${count === 1 ? '' : 's'}` : count}
        </span>
      )}
    </div>
  );
}

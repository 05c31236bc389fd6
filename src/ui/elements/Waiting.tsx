import { Spinner } from '../controls/Spinner.tsx';
import { t } from '../texts/PttLocalizations.ts';
import styles from './Waiting.module.css';

/** Stands where a list or a page will be, in the middle of its room, while it is fetched. */
export function Waiting({ label = t('loading'), testId }: { label?: string; testId?: string }) {
  return (
    <div className={styles.waiting} role="status" aria-label={label} data-testid={testId}>
      <Spinner size={32} />
    </div>
  );
}

/*
 * Draws a spinner in a status region whose label tells screen readers that something is loading.
 */
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './MembersDirectoryScreen.module.css';

export function Waiting() {
  return (
    <div className={styles.waiting} role="status" aria-label={t('loading')}>
      <Spinner size={32} />
    </div>
  );
}

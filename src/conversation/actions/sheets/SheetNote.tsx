import { Spinner } from '../../../ui/controls/Spinner.tsx';
import styles from './sheets.module.css';

/** Stands in place of a sheet's list: a sentence, or without one a spinner. */
export function SheetNote({ children }: { children?: string | undefined }) {
  return (
    <p className={styles.note} role="status" aria-label={children ? undefined : 'Loading'}>
      {children ?? <Spinner size={28} />}
    </p>
  );
}

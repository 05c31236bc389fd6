import Info from '~icons/material-symbols/info-rounded';
import Warning from '~icons/material-symbols/warning-rounded';
import styles from './Note.module.css';

interface NoteProps {
  children: string;
  warns?: boolean;
  /** For one that comes while the person does something else. */
  role?: 'alert';
  testId: string;
}

/** Something to know before going on. */
export function Note({ children, warns = false, role, testId }: NoteProps) {
  const Icon = warns ? Warning : Info;
  return (
    <p className={styles.note} role={role} data-warns={warns || undefined} data-testid={testId}>
      <Icon aria-hidden="true" />
      {children}
    </p>
  );
}

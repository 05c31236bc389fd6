import type { ReactNode } from 'react';
import styles from './SettingsList.module.css';

/** The rows of a settings page, one under the other inside its margins. */
export function SettingsList({ testId, children }: { testId?: string; children: ReactNode }) {
  return (
    <div className={styles.list} data-testid={testId}>
      {children}
    </div>
  );
}

export function SettingsGroupLabel({ children }: { children: string }) {
  return <h2 className={styles.group}>{children}</h2>;
}

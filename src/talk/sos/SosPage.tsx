import { type ReactNode, useEffect } from 'react';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useLockSafeScreen } from '../../ui/pages/useLockSafeScreen.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import styles from './SosPage.module.css';

interface SosPageProps {
  mark: ReactNode;
  title: string;
  hint: string;
  note?: string | undefined;
  /** Red is for a call that is out, and for nothing else. */
  isOut?: boolean;
  /** The buttons. They stay in reach however little room there is. */
  children: ReactNode;
}

export function SosPage({ mark, title, hint, note, isOut = false, children }: SosPageProps) {
  useLockSafeScreen();
  const isInFront = useIsInFront();
  useEffect(() => (isInFront ? AppNotifications.instance.oneAtATime() : undefined), [isInFront]);
  return (
    <main className={styles.page} data-out={isOut || undefined}>
      <div className={styles.news}>
        <div className={styles.mark}>{mark}</div>
        <div role="alert">
          <h1>{title}</h1>
          <p className={styles.hint}>{hint}</p>
        </div>
        {note && <p className={styles.note}>{note}</p>}
      </div>
      <div className={styles.buttons}>{children}</div>
    </main>
  );
}

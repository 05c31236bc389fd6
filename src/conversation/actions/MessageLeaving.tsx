import type { ReactNode } from 'react';
import styles from './MessageLeaving.module.css';

/** Lets a row fold away when its message has been deleted. */
export function MessageLeaving({ leaving, children }: { leaving: boolean; children: ReactNode }) {
  return (
    <div className={styles.row} data-leaving={leaving || undefined} inert={leaving}>
      {children}
    </div>
  );
}

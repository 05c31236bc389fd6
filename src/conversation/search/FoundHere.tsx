import type { ReactNode } from 'react';
import styles from './FoundHere.module.css';

/** Lights up the message that the conversation has just jumped to, and fades within a second. */
export function FoundHere({ lit, children }: { lit: boolean; children: ReactNode }) {
  return <div className={lit ? styles.lit : undefined}>{children}</div>;
}

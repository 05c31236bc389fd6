import type { ReactNode } from 'react';
import styles from './FactsCard.module.css';

/** A titled panel with a few lines to read. */
export function FactsCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.card}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

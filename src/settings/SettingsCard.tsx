import type { ReactNode } from 'react';
import { Card } from '../ui/controls/Card.tsx';
import styles from './SettingsCard.module.css';

/** A panel of a settings page, for rows and explanations that belong together. */
export function SettingsCard({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <Card className={styles.card}>
      {title && <h2 className={styles.title}>{title}</h2>}
      {children}
    </Card>
  );
}

export function CardNote({ children }: { children: string }) {
  return <p className={styles.note}>{children}</p>;
}

export function CardProblem({ children }: { children: string }) {
  return (
    <p className={styles.problem} role="alert">
      {children}
    </p>
  );
}

/** Side by side as far as they fit. */
export function CardButtons({ children }: { children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>;
}

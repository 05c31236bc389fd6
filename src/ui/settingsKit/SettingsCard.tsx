import type { ReactNode } from 'react';
import { Card } from '../controls/Card.tsx';
import styles from './SettingsCard.module.css';

interface SettingsCardProps {
  title?: string;
  /** A mark before the title. */
  leading?: ReactNode;
  /** What stands after it, such as a button. */
  trailing?: ReactNode;
  testId?: string;
  children: ReactNode;
}

/** A panel of a settings page, for rows and explanations that belong together. */
export function SettingsCard({ title, leading, trailing, testId, children }: SettingsCardProps) {
  return (
    <Card className={styles.card} data-testid={testId}>
      {title && (
        <div className={styles.heading}>
          {leading}
          <h2 className={styles.title}>{title}</h2>
          {trailing}
        </div>
      )}
      {children}
    </Card>
  );
}

export function CardNote({ testId, children }: { testId?: string; children: string }) {
  return (
    <p className={styles.note} data-testid={testId}>
      {children}
    </p>
  );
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

/*
 * Draws an icon beside a short label. The icon is hidden from screen readers, so the label must
 * carry the whole meaning.
 */
import type { CSSProperties, ReactNode } from 'react';
import styles from './Pill.module.css';

interface PillProps {
  label: string;
  icon: ReactNode;
  background?: string | undefined;
  foreground?: string | undefined;
  dense?: boolean;
  testId?: string;
}

/** A fact in two or three words. */
export function Pill({ label, icon, background, foreground, dense = false, testId }: PillProps) {
  // A colour left undefined sets nothing inline, so the stylesheet decides.
  const style: CSSProperties = { background, color: foreground };
  return (
    <span className={styles.pill} style={style} data-dense={dense || undefined} data-testid={testId}>
      <span aria-hidden="true">{icon}</span>
      {label}
    </span>
  );
}

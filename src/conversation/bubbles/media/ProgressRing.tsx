import type { ReactNode } from 'react';
import { Spinner } from '../../../ui/controls/Spinner.tsx';
import styles from './ProgressRing.module.css';

interface ProgressRingProps {
  /** From 0 to 1. Null turns without end. */
  filled: number | null;
  size: number;
  stroke?: number;
  children?: ReactNode;
}

/** A ring in the colour of the text, around a symbol or a number. */
export function ProgressRing({ filled, size, stroke = 2, children }: ProgressRingProps) {
  const circle = { cx: size / 2, cy: size / 2, r: (size - stroke) / 2, strokeWidth: stroke, pathLength: 1 };
  return (
    <span className={styles.ring}>
      {filled === null ? (
        <Spinner size={size} />
      ) : (
        <svg className={styles.circles} width={size} height={size} aria-hidden="true">
          <circle {...circle} className={styles.track} />
          <circle {...circle} className={styles.filled} style={{ strokeDashoffset: 1 - filled }} />
        </svg>
      )}
      {children}
    </span>
  );
}

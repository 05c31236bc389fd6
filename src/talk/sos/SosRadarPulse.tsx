import type { CSSProperties, ReactNode } from 'react';
import styles from './SosRadarPulse.module.css';

interface SosRadarPulseProps {
  /** The side of its square, in pixels. */
  size: number;
  color: string;
  rings: number;
  /** Stands in the middle, over the rings. */
  children: ReactNode;
}

/** Tells somebody who calls for help that they are on the air. */
export function SosRadarPulse({ size, color, rings, children }: SosRadarPulseProps) {
  const look: CSSProperties & Record<`--${string}`, number> = {
    width: size,
    height: size,
    color,
    '--rings': rings,
  };
  return (
    <div className={styles.pulse} style={look}>
      {Array.from({ length: rings }, (_, ring) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a ring is nothing but its place
        <span key={ring} className={styles.ring} style={{ '--ring': ring } as CSSProperties} />
      ))}
      <span className={styles.sweep} />
      {children}
    </div>
  );
}

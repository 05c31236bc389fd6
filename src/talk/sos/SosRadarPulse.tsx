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

/** Draws the eye to somebody who calls for help, on their own screen and on the map. */
export function SosRadarPulse({ size, color, rings, children }: SosRadarPulseProps) {
  const look: CSSProperties & Record<`--${string}`, number> = {
    width: size,
    height: size,
    color,
    '--rings': rings,
  };
  return (
    <div className={styles.pulse} style={look}>
      <svg className={styles.radar} aria-hidden="true">
        {Array.from({ length: rings }, (_, ring) => (
          <circle
            // biome-ignore lint/suspicious/noArrayIndexKey: a ring is nothing but its place
            key={ring}
            cx="50%"
            cy="50%"
            style={{ '--ring': ring } as CSSProperties}
          />
        ))}
        <line x1="50%" y1="50%" x2="100%" y2="50%" />
      </svg>
      {children}
    </div>
  );
}

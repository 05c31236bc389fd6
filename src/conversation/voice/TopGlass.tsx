import type { ReactNode } from 'react';
import { WebSafeBlur } from '../../ui/elements/WebSafeBlur.tsx';
import { Scrubber } from './Scrubber.tsx';
import styles from './TopGlass.module.css';

interface TopGlassProps {
  /** How far the voice note on it has played; null without one. */
  through: number | null;
  className: string | undefined;
  children: ReactNode;
}

/** The panel at the top of a screen, with a thin line between the things that it holds. */
export function TopGlass({ through, className = '', children }: TopGlassProps) {
  return (
    <div className={`${styles.glass} ${className}`}>
      <WebSafeBlur sigma={16}>
        <div className={styles.panels}>{children}</div>
        {through !== null && (
          <Scrubber className={styles.strip} through={through} inset={10}>
            <div style={{ width: `${Math.max(through, 0.02) * 100}%` }} />
          </Scrubber>
        )}
      </WebSafeBlur>
    </div>
  );
}

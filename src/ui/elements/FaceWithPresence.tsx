import type { CSSProperties, ReactNode } from 'react';
import { useIsOffline } from '../useIsOffline.ts';
import styles from './FaceWithPresence.module.css';

interface FaceWithPresenceProps {
  /** Width and height of the face in pixels. */
  size: number;
  online: boolean;
  children: ReactNode;
}

/** A round face, with a green dot on its edge while the person is known to be online. */
export function FaceWithPresence({ size, online, children }: FaceWithPresenceProps) {
  const isKnown = !useIsOffline();
  return (
    <span className={styles.box} style={{ '--size': `${size}px` } as CSSProperties}>
      {children}
      {online && isKnown && <span className={styles.dot} role="img" aria-label="Online" />}
    </span>
  );
}

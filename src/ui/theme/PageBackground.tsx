import type { ReactNode } from 'react';
import styles from './PageBackground.module.css';

/** A page's ground, as high as its place; what is on it stands in a column and scrolls there. */
export function PageBackground({ children }: { children: ReactNode }) {
  return <div className={styles.page}>{children}</div>;
}

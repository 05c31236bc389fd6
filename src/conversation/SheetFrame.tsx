import type { ReactNode } from 'react';
import { SheetHeading, type SheetHeadingProps } from '../ui/layout/SheetHeading.tsx';
import styles from './SheetFrame.module.css';

/** What the sheets of a conversation share: a heading and a gap at the foot. */
export function SheetFrame({ children, ...heading }: SheetHeadingProps & { children: ReactNode }) {
  return (
    <div className={styles.frame}>
      <SheetHeading {...heading} />
      <div data-first-focus>{children}</div>
    </div>
  );
}

import type { ReactNode } from 'react';
import { SheetGrabHandle } from '../ui/layout/SheetGrabHandle.tsx';
import { SheetHeading, type SheetHeadingProps } from '../ui/layout/SheetHeading.tsx';
import styles from './SheetFrame.module.css';

/** What the sheets of a conversation share: a grab bar, a heading and a gap at the foot. */
export function SheetFrame({ children, ...heading }: SheetHeadingProps & { children: ReactNode }) {
  return (
    <div className={styles.frame}>
      <SheetGrabHandle />
      <SheetHeading {...heading} />
      <div data-first-focus>{children}</div>
    </div>
  );
}

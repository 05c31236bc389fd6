import type { ReactNode } from 'react';
import ArrowBack from '~icons/material-symbols/arrow-back-rounded';
import { IconButton } from '../controls/IconButton.tsx';
import { useResponsive } from '../layout/useResponsive.ts';
import styles from './AppSectionHeader.module.css';

interface AppSectionHeaderProps {
  title: string;
  /** Without it there is no back button; the title stays in the middle all the same. */
  onBack?: (() => void) | undefined;
  /** Buttons at the end. */
  trailing?: ReactNode;
}

/** The bar at the top of a page. Inside something that keeps clear of the notch itself, set --safe-top to 0px. */
export function AppSectionHeader({ title, onBack, trailing }: AppSectionHeaderProps) {
  const { isWatch, hasLargeText } = useResponsive();
  return (
    <header className={styles.header} data-compact={isWatch || hasLargeText || undefined}>
      <div className={styles.slot}>
        {onBack && (
          <IconButton
            className={styles.back}
            data-testid="page-back"
            icon={<ArrowBack aria-hidden="true" />}
            label="Back"
            onClick={onBack}
          />
        )}
      </div>
      <h1 className={styles.title}>{title}</h1>
      <div className={`${styles.slot} ${styles.trailing}`}>{trailing}</div>
    </header>
  );
}

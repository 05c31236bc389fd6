/*
 * Small building blocks for the pages on connected apps and external modules: a card's head, a row
 * for a feature, a footnote and a pair of columns. Head and row share a symbol on a plate, in two
 * sizes.
 */
import type { ReactNode } from 'react';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import styles from './connected.module.css';

/**
 * Hidden from screen readers, because the title beside it says what matters. The prop is renamed
 * to a capital letter, as JSX takes a lower-case tag for an HTML element.
 */
function IconPlate({ icon: Icon, size }: { icon: Glyph; size: number }) {
  return (
    <span className={styles.plate} style={{ width: size, height: size }} aria-hidden="true">
      <Icon />
    </span>
  );
}

/** The top of a card: a symbol beside its title, and what stands under that. */
export function CardHead({ icon, title, children }: { icon: Glyph; title: string; children?: ReactNode }) {
  return (
    <div className={styles.plated}>
      <IconPlate icon={icon} size={46} />
      <div>
        <h2>{title}</h2>
        {children}
      </div>
    </div>
  );
}

export function FeatureRow({ icon, title, what }: { icon: Glyph; title: string; what: string }) {
  return (
    <div className={styles.plated}>
      <IconPlate icon={icon} size={34} />
      <div>
        <strong>{title}</strong>
        <CardNote>{what}</CardNote>
      </div>
    </div>
  );
}

interface FootnoteProps {
  icon: Glyph;
  testId?: string;
  /**
   * Plain text, so a footnote cannot hold links or other elements.
   */
  children: string;
}

export function Footnote({ icon: Icon, testId, children }: FootnoteProps) {
  return (
    <p className={styles.footnote} data-testid={testId}>
      <Icon aria-hidden="true" />
      {children}
    </p>
  );
}

/** Two columns where there is room for them. */
export function Columns({ children }: { children: ReactNode }) {
  return <div className={styles.columns}>{children}</div>;
}

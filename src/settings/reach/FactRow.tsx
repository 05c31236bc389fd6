/*
 * Lays out one fact about the device as an icon, a title and its state in words, with room at the
 * end for a control such as a button.
 */
import type { ReactNode } from 'react';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import styles from './reach.module.css';

interface FactRowProps {
  icon: Glyph;
  title: string;
  state: string;
  /**
   * Goes into `data-tone` for the styles; the state itself must be told by the text.
   */
  tone: 'fine' | 'wrong' | 'plain';
  testId: string;
  /** What changes it. */
  children?: ReactNode;
}

/** One thing that the device says of itself. */
export function FactRow({ icon: Icon, title, state, tone, testId, children }: FactRowProps) {
  return (
    <div className={styles.fact} data-tone={tone} data-testid={testId}>
      <Icon aria-hidden="true" />
      <div className={styles.words}>
        <h2>{title}</h2>
        <CardNote>{state}</CardNote>
      </div>
      {children}
    </div>
  );
}

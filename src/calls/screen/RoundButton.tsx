/*
 * Draws a button from a coloured disc with an icon and a label, marked as small on a watch. The
 * disc is hidden from screen readers, so the label alone names the button.
 */
import type { ReactNode } from 'react';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import styles from './RoundButton.module.css';

interface RoundButtonProps {
  colour: 'danger' | 'positive' | 'neutral' | 'grey';
  icon: ReactNode;
  label: string;
  /** For screen readers. */
  hint: string;
  /**
   * Left out, the button is a plain one; `false` makes it a switch that is off.
   */
  toggled?: boolean;
  disabled?: boolean;
  testId?: string;
  /**
   * Gets no event, and its result is dropped, so an async function fits but nobody waits for it.
   */
  onPress: () => unknown;
}

export function RoundButton(props: RoundButtonProps) {
  const { colour, icon, label, hint, toggled, disabled, testId, onPress } = props;
  return (
    <button
      type="button"
      className={styles.button}
      aria-description={hint}
      aria-pressed={toggled}
      disabled={disabled}
      data-testid={testId}
      data-small={useResponsive().isWatch || undefined}
      onClick={() => onPress()}
    >
      <span className={styles.disc} data-colour={colour} aria-hidden="true">
        {icon}
      </span>
      {label}
    </button>
  );
}

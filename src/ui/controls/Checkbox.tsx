/*
 * Draws a native checkbox inside its label, with an icon as the tick, and keeps no state of its
 * own.
 */
import type { ReactNode } from 'react';
import Check from '~icons/material-symbols/check-rounded';
import styles from './Checkbox.module.css';

export interface CheckboxProps {
  checked: boolean;
  /**
   * Gets the state that the press asks for. The box changes only when the parent passes it back as
   * checked.
   */
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
  name?: string;
  /** The label; pressing it counts too. */
  children: ReactNode;
}

export function Checkbox({ checked, onCheckedChange, children, ...rest }: CheckboxProps) {
  return (
    <label className={styles.row}>
      <span className={styles.box}>
        <input
          {...rest}
          type="checkbox"
          checked={checked}
          onChange={({ target }) => onCheckedChange(target.checked)}
        />
        {checked && <Check aria-hidden />}
      </span>
      <span>{children}</span>
    </label>
  );
}

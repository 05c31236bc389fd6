/*
 * Draws a button that shows only an icon, and uses its label both as the tooltip and as the spoken
 * name.
 */
import type { ComponentProps, ReactNode } from 'react';
import { BareButton } from './BareButton.tsx';
import styles from './IconButton.module.css';
import { Spinner } from './Spinner.tsx';
import { Tooltip } from './Tooltip.tsx';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'className' | 'style' | 'children'> {
  /** What it does: spoken, and shown as its tooltip. */
  label: string;
  icon: ReactNode;
  /** `filled` stands out from what is around it. */
  kind?: 'plain' | 'filled' | 'danger';
  /**
   * A spinner takes the icon's place, and BareButton refuses presses but keeps the focus.
   */
  busy?: boolean;
  className?: string | undefined;
}

/**
 * An aria-label among the other properties replaces the label for screen readers only; the tooltip
 * still shows the label.
 */
export function IconButton({
  label,
  icon,
  kind = 'plain',
  busy = false,
  className = '',
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip label={label}>
      <BareButton
        {...rest}
        busy={busy}
        className={`${styles.button} ${styles[kind] ?? ''} ${className}`}
        aria-label={rest['aria-label'] ?? label}
      >
        {busy ? <Spinner /> : icon}
      </BareButton>
    </Tooltip>
  );
}

import { Button as BaseButton } from '@base-ui/react/button';
import type { ComponentProps, ReactNode } from 'react';
import styles from './IconButton.module.css';
import { Spinner } from './Spinner.tsx';
import { Tooltip } from './Tooltip.tsx';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'className' | 'style' | 'children'> {
  /** What it does: spoken, and shown as its tooltip. */
  label: string;
  icon: ReactNode;
  /** `filled` stands out from what is around it. */
  kind?: 'plain' | 'filled' | 'danger';
  busy?: boolean;
  className?: string | undefined;
}

export function IconButton({
  label,
  icon,
  kind = 'plain',
  busy = false,
  disabled = false,
  className = '',
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip label={label}>
      <BaseButton
        {...rest}
        className={`${styles.button} ${styles[kind] ?? ''} ${className}`}
        disabled={disabled || busy}
        focusableWhenDisabled={busy}
        aria-busy={busy || undefined}
        aria-label={rest['aria-label'] ?? label}
      >
        {busy ? <Spinner /> : icon}
      </BaseButton>
    </Tooltip>
  );
}

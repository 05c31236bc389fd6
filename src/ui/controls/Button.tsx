import { Button as BaseButton } from '@base-ui/react/button';
import type { ComponentProps, ReactNode } from 'react';
import styles from './Button.module.css';
import { Spinner } from './Spinner.tsx';

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'className' | 'style'> {
  /** `danger` is for what can't be taken back. */
  kind?: 'filled' | 'outlined' | 'text' | 'danger';
  /** For the one thing a screen is about, and for gloves. */
  big?: boolean;
  /** Takes the whole width of its place. */
  wide?: boolean;
  icon?: ReactNode;
  /** The press is being carried out: no second one is taken, and the focus stays. */
  busy?: boolean;
  className?: string | undefined;
}

export function Button({
  kind = 'filled',
  big = false,
  wide = false,
  icon,
  busy = false,
  disabled = false,
  className = '',
  children,
  ...rest
}: ButtonProps) {
  return (
    <BaseButton
      {...rest}
      className={`${styles.button} ${styles[kind]} ${className}`}
      data-big={big || undefined}
      data-wide={wide || undefined}
      disabled={disabled || busy}
      focusableWhenDisabled={busy}
      aria-busy={busy || undefined}
    >
      {busy ? <Spinner /> : icon && <span aria-hidden="true">{icon}</span>}
      {children}
    </BaseButton>
  );
}

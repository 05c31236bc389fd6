import type { ComponentProps, ReactNode } from 'react';
import { BareButton } from './BareButton.tsx';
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
  className = '',
  children,
  ...rest
}: ButtonProps) {
  return (
    <BareButton
      {...rest}
      busy={busy}
      className={`${styles.button} ${styles[kind]} ${className}`}
      data-big={big || undefined}
      data-wide={wide || undefined}
    >
      {busy ? <Spinner /> : icon && <span aria-hidden="true">{icon}</span>}
      {children}
    </BareButton>
  );
}

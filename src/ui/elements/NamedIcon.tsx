import type { ReactNode } from 'react';
import { Tooltip } from '../controls/Tooltip.tsx';
import styles from './NamedIcon.module.css';

interface NamedIconProps {
  /** What a screen reader says; also the tooltip. */
  label: string;
  /** Without an action the icon can be found and read, but not pressed. */
  onTap?: (() => void) | undefined;
  noTooltip?: boolean;
  className?: string | undefined;
  /** Anything that is drawn: it is one button, and its own texts are not read. */
  children: ReactNode;
}

/** Makes a button of something drawn. For an ordinary round one there is `IconButton`. */
export function NamedIcon({ label, onTap, noTooltip = false, className = '', children }: NamedIconProps) {
  const button = (
    <button
      type="button"
      aria-disabled={onTap ? undefined : true}
      aria-label={label}
      className={`${styles.button} ${className}`}
      onClick={onTap}
    >
      {children}
    </button>
  );
  return noTooltip ? button : <Tooltip label={label}>{button}</Tooltip>;
}

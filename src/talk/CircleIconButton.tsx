import type { CSSProperties, ReactNode } from 'react';
import { Tooltip } from '../ui/controls/Tooltip.tsx';
import styles from './CircleIconButton.module.css';
import { PttControlStyle } from './PttControlStyle.ts';

export interface CircleIconButtonProps {
  /** Spoken, and shown as its tooltip, unless it stands beside the button. */
  label: string;
  labelIsShown?: boolean;
  icon: ReactNode;
  onTap: () => void;
  color?: string;
  iconColor?: string;
  /** For a button that switches something on and off: whether it is on, which nobody should forget. */
  attention?: boolean;
  /** For one that stands by itself. */
  large?: boolean;
  /** For a call for help. */
  'data-sure-press'?: 'sos';
  'data-testid'?: string;
}

/** A quick action beside the talk button. */
export function CircleIconButton({
  label,
  labelIsShown = false,
  icon,
  onTap,
  color = PttControlStyle.surfaceHigh,
  iconColor = PttControlStyle.label,
  attention,
  large = false,
  'data-sure-press': surePress,
  'data-testid': testId,
}: CircleIconButtonProps) {
  const colours: Record<`--${string}`, string> = { '--ground': color, '--ink': iconColor };
  const button = (
    <button
      type="button"
      className={styles.button}
      style={colours as CSSProperties}
      data-attention={attention || undefined}
      data-large={large || undefined}
      data-sure-press={surePress}
      data-testid={testId}
      aria-label={label}
      aria-pressed={attention}
      onClick={onTap}
    >
      <span className={styles.icon}>{icon}</span>
    </button>
  );
  return labelIsShown ? button : <Tooltip label={label}>{button}</Tooltip>;
}

/*
 * Puts this app's look and a spoken label on the Base UI switch, which gets all other properties
 * unchanged.
 */
import { Switch as BaseSwitch } from '@base-ui/react/switch';
import styles from './Switch.module.css';

export interface SwitchProps {
  /** What is switched, for a screen reader. */
  label: string;
  /**
   * The caller holds the state and has to pass the new one back.
   */
  checked: boolean;
  onCheckedChange?: ((checked: boolean) => void) | undefined;
  disabled?: boolean;
}

export function Switch({ label, ...rest }: SwitchProps) {
  return (
    <BaseSwitch.Root {...rest} className={styles.track} aria-label={label}>
      <BaseSwitch.Thumb className={styles.thumb} />
    </BaseSwitch.Root>
  );
}

/*
 * Shows the name of a hotkey's key in a pill. The icon depends on a test against null, because
 * code 0 is a real key and must not look like "None".
 */
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import KeyboardIcon from '~icons/material-symbols/keyboard-outline-rounded';
import { Pill } from '../../ui/settingsKit/Pill.tsx';
import type { HotkeySetting } from './HotkeySetting.ts';
import styles from './keyPages.module.css';

export function CurrentHotkey({ hotkey }: { hotkey: HotkeySetting }) {
  return (
    <p className={styles.line}>
      <span className={styles.quiet}>Current hotkey:</span>
      <Pill dense label={hotkey.name} icon={hotkey.code === null ? <InfoIcon /> : <KeyboardIcon />} />
    </p>
  );
}

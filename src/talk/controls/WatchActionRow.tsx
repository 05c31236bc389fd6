/*
 * Puts the sound output, the raised hand and SOS in one row; SOS takes its look for a place among
 * other buttons, because `isByItself` is left out.
 */
import { CircleIconButton } from '../CircleIconButton.tsx';
import { RaiseHandButton } from './RaiseHandButton.tsx';
import { SosButton } from './SosButton.tsx';
import { useAudioOutput } from './useAudioOutput.tsx';
import styles from './WatchActionRow.module.css';

/** The three actions that a watch has room for. */
export function WatchActionRow({ compact }: { compact: boolean }) {
  return (
    <div className={styles.row} data-compact={compact || undefined}>
      <CircleIconButton {...useAudioOutput().button} />
      <RaiseHandButton />
      <SosButton />
    </div>
  );
}

import WeakIcon from '~icons/material-symbols/signal-cellular-connected-no-internet-0-bar-rounded';
import styles from './SpeakerLinkLine.module.css';

/** Why a voice may break up. Nothing while the speaker's connection is good. */
export function SpeakerLinkLine({ words }: { words: string | null }) {
  if (!words) return null;
  return (
    <p className={styles.line} role="status">
      <WeakIcon aria-hidden="true" />
      {words}
    </p>
  );
}

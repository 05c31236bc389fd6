import Play from '~icons/material-symbols/play-arrow-rounded';
import styles from './overPictures.module.css';

/** Says that a still is a video's. It lies in the middle of its positioned parent. */
export function VideoPlayMark({ size = 30 }: { size?: number }) {
  return (
    <span className={styles.play} style={{ width: size, height: size }}>
      <Play aria-hidden="true" />
    </span>
  );
}

export function PlayBadge({ testId, onPlay }: { testId: string; onPlay: () => void }) {
  return (
    <button
      type="button"
      className={styles.play}
      style={{ width: 54, height: 54 }}
      aria-label="Play this video"
      title="Play this video"
      data-testid={testId}
      onClick={onPlay}
    >
      <Play aria-hidden="true" />
    </button>
  );
}

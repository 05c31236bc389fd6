/*
 * Draws a video during its upload: the poster, or a film symbol without one, in a box of the
 * video's shape. On top lies either the trouble, with its buttons, or the play button, the
 * progress badge and the delivery mark, but not both. It keeps no state of its own: what it shows
 * follows from the props, and the buttons only call back.
 */
import Arrived from '~icons/material-symbols/check-rounded';
import Stop from '~icons/material-symbols/close-rounded';
import Film from '~icons/material-symbols/movie-outline-rounded';
import Waiting from '~icons/material-symbols/schedule-outline-rounded';
import { BlobImage } from '../../../account/pictures/BlobImage.tsx';
import { preciseBytes } from '../../../messages/readableBytes.ts';
import styles from './overPictures.module.css';
import { ProgressRing } from './ProgressRing.tsx';
import { type Box, pictureBoxFor } from './pictureBoxFor.ts';
import { PlayBadge } from './VideoPlayMark.tsx';

interface VideoOnItsWayProps {
  /** In pixels; 0 while it is not known. */
  shape: Box;
  poster: Blob | null;
  /**
   * At 0 the badge leaves the size out.
   */
  totalBytes: number;
  /** From 0 to 1; null while it is not known. */
  progress: number | null;
  /**
   * Swaps the symbols for a check mark and disables the stop button. The percentage still comes
   * from the progress, so a finished upload needs 1 there to read 100%.
   */
  arrived: boolean;
  /** For a line. */
  waits?: boolean;
  /**
   * Null while nothing is wrong. Without canRetry, removing is the one thing offered.
   */
  trouble: { message: string; canRetry: boolean } | null;
  width: number;
  /**
   * Left out, there is no play button.
   */
  onPlay?: (() => void) | undefined;
  onStop: () => void;
  onRetry: () => void;
  onRemove: () => void;
}

/** A video that is being sent from here. */
export function VideoOnItsWay(props: VideoOnItsWayProps) {
  const { shape, poster, arrived, trouble, width, onPlay, onRetry, onRemove } = props;
  const Delivery = arrived ? Arrived : Waiting;
  return (
    <div className={styles.box} style={pictureBoxFor(shape.width, shape.height, width)}>
      {poster ? (
        <BlobImage picture={poster} alt="" className={styles.poster} />
      ) : (
        <span className={styles.noPoster}>
          <Film aria-hidden="true" width={34} height={34} opacity={0.4} />
        </span>
      )}
      <span className={styles.shade} />
      {trouble ? (
        <div className={styles.trouble}>
          <p role="alert">{trouble.message}</p>
          <div>
            {trouble.canRetry && (
              <button type="button" data-testid="video-on-its-way-retry" onClick={onRetry}>
                Try again
              </button>
            )}
            <button type="button" onClick={onRemove}>
              Remove
            </button>
          </div>
        </div>
      ) : (
        <>
          {onPlay && <PlayBadge testId="video-on-its-way-play" onPlay={onPlay} />}
          <HowFarAlong {...props} />
          <span className={styles.delivery}>
            <Delivery role="img" aria-label={arrived ? 'Sent' : 'Sending'} width={12} height={12} />
          </span>
        </>
      )}
    </div>
  );
}

/**
 * The badge is also the button that stops the upload. Waiting goes before the progress in the
 * words, while the ring follows the progress alone: with null it turns and the words are
 * "Sending".
 */
function HowFarAlong({ progress, totalBytes, arrived, waits, onStop }: VideoOnItsWayProps) {
  const Icon = arrived ? Arrived : Stop;
  return (
    <button
      type="button"
      className={styles.badge}
      data-testid="video-on-its-way-stop"
      disabled={arrived}
      onClick={onStop}
    >
      <ProgressRing filled={progress} size={24}>
        <Icon role="img" aria-label={arrived ? 'Sent' : 'Stop the upload'} width={14} height={14} />
      </ProgressRing>
      <span data-testid="video-on-its-way-badge" aria-live="off">
        <b>{waits ? 'Waiting' : progress === null ? 'Sending' : `${Math.round(progress * 100)}%`}</b>
        {totalBytes > 0 && preciseBytes(totalBytes)}
      </span>
    </button>
  );
}

/*
 * Draws one upload from its first byte until it has arrived or failed. Videos are handed to the
 * shared video view; anything else becomes a bubble with a progress disc, a title, a line of text
 * and buttons. Everything is worked out anew from the upload and the helpers of PendingAttachment,
 * without state of its own, so the view follows whatever upload object it is given.
 */
import Check from '~icons/material-symbols/check-rounded';
import Stop from '~icons/material-symbols/close-rounded';
import Failed from '~icons/material-symbols/error-outline-rounded';
import Again from '~icons/material-symbols/refresh-rounded';
import Clock from '~icons/material-symbols/schedule-outline-rounded';
import { PendingAttachment } from '../../../chat/uploads/PendingAttachment.ts';
import { readableBytes } from '../../../messages/readableBytes.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { IconButton } from '../../../ui/controls/IconButton.tsx';
import { ProgressRing } from '../../bubbles/media/ProgressRing.tsx';
import { VideoOnItsWay } from '../../bubbles/media/VideoOnItsWay.tsx';
import { lookOfAKind } from '../lookOfAKind.ts';
import styles from './UploadingBubble.module.css';

interface UploadingBubbleProps {
  upload: PendingAttachment;
  /** Of a video. */
  width: number;
  /** Stops it, or removes it once it has failed. */
  onDrop: () => void;
  onRetry: () => void;
  /**
   * Only videos use it; the bubble for other kinds has nothing to watch.
   */
  onWatch?: () => void;
}

/** One upload, with how far it has come or why it stopped. */
export function UploadingBubble(props: UploadingBubbleProps) {
  return (
    <div className={styles.row} data-testid="chat-uploading-bubble">
      {props.upload.kind === 'video' ? <Video {...props} /> : <Anything {...props} />}
    </div>
  );
}

/**
 * Both onStop and onRemove lead to onDrop, which covers an upload that is going as well as one
 * that has failed.
 */
function Video({ upload, width, onDrop, onRetry, onWatch }: UploadingBubbleProps) {
  // Put together on every render but passed on only when there is a failure, so its presence is
  // what tells the video view that something went wrong.
  const trouble = {
    message: PendingAttachment.message(upload),
    canRetry: PendingAttachment.canRetry(upload),
  };
  return (
    <div className={styles.video}>
      <VideoOnItsWay
        shape={upload}
        poster={upload.poster}
        totalBytes={upload.file.size}
        progress={PendingAttachment.progress(upload)}
        arrived={upload.arrived}
        waits={upload.waits}
        trouble={upload.failure && trouble}
        width={width}
        onPlay={onWatch}
        onStop={onDrop}
        onRetry={onRetry}
        onRemove={onDrop}
      />
    </div>
  );
}

/**
 * A voice message is called by its kind even if its file has a name; other kinds fall back to that
 * word when the name is empty. With the failure "notTheirs" the retry button says "Send" instead
 * of "Try again".
 */
function Anything(props: UploadingBubbleProps) {
  const { upload, onDrop, onRetry } = props;
  const { name, kind, file, failure, arrived } = upload;
  // Stands in the foot only while there is no failure; a failed upload has the Remove button in
  // that place.
  const Delivery = arrived ? Check : Clock;
  return (
    <div className={styles.bubble} data-failed={failure ? '' : undefined}>
      <ProgressDisc {...props} />
      <div className={styles.words}>
        <bdi className={styles.title}>{(kind !== 'voice' && name) || lookOfAKind[kind].word}</bdi>
        {failure ? (
          <p key="failure" className={styles.failure} role="alert">
            {PendingAttachment.message(upload)}
          </p>
        ) : (
          <p className={styles.progress} aria-live="off">
            {PendingAttachment.progressLabel(upload) || readableBytes(file.size)}
          </p>
        )}
      </div>
      <div className={styles.foot}>
        {PendingAttachment.canRetry(upload) && (
          <Button kind="text" data-testid="chat-upload-retry" onClick={onRetry}>
            {failure?.error === 'notTheirs' ? 'Send' : 'Try again'}
          </Button>
        )}
        {failure ? (
          <Button kind="text" onClick={onDrop}>
            Remove
          </Button>
        ) : (
          <Delivery role="img" aria-label={arrived ? 'Sent' : 'Sending'} width={13} height={13} />
        )}
      </div>
    </div>
  );
}

/**
 * The ring with one thing in its middle, chosen in this order: a plain error sign if another try
 * is pointless, a retry button after other failures, a check on arrival, otherwise the button that
 * stops the upload. Failure is asked first, so a failed upload never shows the check.
 */
function ProgressDisc({ upload, onDrop, onRetry }: UploadingBubbleProps) {
  // A failed upload gets a full ring, however far it had come. Null means that the progress is not
  // known.
  const progress = upload.failure ? 1 : PendingAttachment.progress(upload);
  // 0.375 becomes "38%". Unknown progress becomes an empty text, so neither the button nor its
  // spoken label claims a number.
  const percent = progress === null ? '' : `${Math.round(progress * 100)}%`;
  // Serves as the icon of the stop button, which puts the percentage inside the ring under the
  // cross.
  const stop = (
    <span className={styles.stop}>
      <Stop aria-hidden="true" />
      {percent}
    </span>
  );
  return (
    <div className={styles.disc} aria-live="off">
      <ProgressRing filled={progress} size={46} stroke={2.6}>
        {upload.failure && !PendingAttachment.canRetry(upload) ? (
          <Failed aria-hidden="true" />
        ) : upload.failure ? (
          <IconButton label="Try again" icon={<Again aria-hidden="true" />} onClick={onRetry} />
        ) : upload.arrived ? (
          // The server has it: there is nothing to stop any more.
          <Check aria-hidden="true" />
        ) : (
          <IconButton
            label="Stop the upload"
            aria-label={`Stop the upload ${percent}`}
            data-testid="chat-upload-cancel"
            icon={stop}
            onClick={onDrop}
          />
        )}
      </ProgressRing>
    </div>
  );
}

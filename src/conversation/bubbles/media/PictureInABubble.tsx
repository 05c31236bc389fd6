/*
 * Draws a single picture in a frame that has its final shape from the start if the message tells
 * the measures, and only after the first drawing if not. Over it lie a badge on a protected
 * picture and a shield where downloads or screenshots are not allowed. Both the badge's countdown
 * and a refused fetch of a timed picture lead to `onExpired`.
 */
import { useState } from 'react';
import OneLook from '~icons/material-symbols/counter-1-outline-rounded';
import Shield from '~icons/material-symbols/shield-outline-rounded';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { isProtected, mediaOf } from '../../../messages/mediaOf.ts';
import { ChatMediaImage } from './ChatMediaImage.tsx';
import styles from './overPictures.module.css';
import { pictureBoxFor } from './pictureBoxFor.ts';
import { TimedRing } from './TimedRing.tsx';
import { useCountdown } from './useCountdown.ts';
import { usePictureWidth } from './usePictureWidth.ts';

interface PictureInABubbleProps {
  message: ChatMessage;
  onOpen: () => void;
  /** A timed picture's time is up, or the server has refused it. */
  onExpired: () => void;
}

export function PictureInABubble({ message, onOpen, onExpired }: PictureInABubbleProps) {
  const { imageWidth, imageHeight, isTimed, allowDownload, allowScreenshot } = message;
  const [learned, setLearned] = useState({ width: 0, height: 0 });
  // One missing side is enough to make the size unknown: 800 by 0 is ignored in favour of
  // `learned`, which is 0 by 0 until `onDrawn` reports the real pixels.
  const isKnown = imageWidth > 0 && imageHeight > 0;
  const { width, height } = isKnown ? { width: imageWidth, height: imageHeight } : learned;
  // A refusal that is already part of the media is not passed to `onExpired` below. ChatMediaImage
  // tells it on mounting, so each mount would otherwise report the same old refusal.
  const media = mediaOf(message);
  return (
    <button
      type="button"
      className={styles.box}
      style={pictureBoxFor(width, height, usePictureWidth())}
      onClick={onOpen}
    >
      <span className="visually-hidden">Open this picture</span>
      <ChatMediaImage
        media={media}
        variant="thumb"
        onDrawn={isKnown ? undefined : setLearned}
        onRefused={isTimed && !media.refused ? onExpired : undefined}
      />
      {isProtected(message) && <TimedPhotoBadge message={message} onExpired={onExpired} />}
      {!(allowDownload && allowScreenshot) && (
        <span className={styles.shield}>
          <Shield aria-hidden="true" width={14} height={14} />
        </span>
      )}
    </button>
  );
}

function TimedPhotoBadge({ message, onExpired }: Omit<PictureInABubbleProps, 'onOpen'>) {
  const left = useCountdown(message, onExpired);
  // Null means that there is no time to show, so the one-look mark takes the place of the ring.
  // Zero is not null and still draws the ring.
  if (left === null) {
    return (
      <span className={styles.oneLook} title="One look">
        <OneLook aria-hidden="true" width={24} height={24} />
      </span>
    );
  }
  return (
    <span className={styles.topLeft}>
      <TimedRing left={left} total={message.photoTtlSeconds} size={32} stroke={2.6} />
    </span>
  );
}

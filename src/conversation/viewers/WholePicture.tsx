/*
 * Puts a message's original picture into a zoomable area and marks the picture when it may not be
 * saved.
 */
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { MediaRefusal } from '../../messages/MediaRefusal.ts';
import { maySavePicture, mediaOf } from '../../messages/mediaOf.ts';
import { Zoomable } from '../../ui/elements/Zoomable.tsx';
import { ChatMediaImage } from '../bubbles/media/ChatMediaImage.tsx';
import styles from './WholePicture.module.css';

interface WholePictureProps {
  message: ChatMessage;
  /**
   * Both callbacks go straight to the image; the pager leaves them out.
   */
  onDrawn?: () => void;
  onRefused?: (refusal: MediaRefusal) => void;
}

/** A message's picture in its full size, as large as its parent allows, to pinch and move about in. */
export function WholePicture({ message, onDrawn, onRefused }: WholePictureProps) {
  // `|| undefined` makes React omit the `data-untouchable` attribute for a picture that may be
  // saved. A plain false would be written out as "false", and a style that asks only whether the
  // attribute exists would still match.
  return (
    <div className={styles.room}>
      <Zoomable furthest={0.8} closest={4}>
        <div className={styles.picture} data-untouchable={!maySavePicture(message) || undefined}>
          <ChatMediaImage
            media={mediaOf(message)}
            variant="original"
            fit="contain"
            alt={`Picture from ${message.sender}`}
            onDrawn={onDrawn}
            onRefused={onRefused}
          />
        </div>
      </Zoomable>
    </div>
  );
}

import { useState } from 'react';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { MediaRefusal } from '../../messages/MediaRefusal.ts';
import { isProtected, mayCapturePicture, maySavePicture } from '../../messages/mediaOf.ts';
import { useScreenSecurity } from '../../ui/useScreenSecurity.ts';
import { TimedRing } from '../bubbles/media/TimedRing.tsx';
import { useCountdown } from '../bubbles/media/useCountdown.ts';
import styles from './ImageViewer.module.css';
import { PictureFrame } from './PictureFrame.tsx';
import { WholePicture } from './WholePicture.tsx';

interface ImageViewerProps {
  message: ChatMessage;
  onSave: () => void;
  /** Closed by the person or by the clock, or else with why the server has refused the picture. */
  onClose: (refusal?: MediaRefusal) => void;
}

/** One picture alone, under the rules that its sender has set. One without a time stays until it is closed. */
export function ImageViewer({ message, onSave, onClose }: ImageViewerProps) {
  const [drawnAt, setDrawnAt] = useState<number | null>(null);
  useScreenSecurity('chat-photo', { secure: !mayCapturePicture(message) });
  return (
    <PictureFrame
      title={isProtected(message) ? 'Self-destructing photo' : ''}
      onClose={() => onClose()}
      onSave={maySavePicture(message) ? onSave : undefined}
    >
      <div className={styles.body}>
        <WholePicture
          message={message}
          onDrawn={() => setDrawnAt(Date.now())}
          // One that is too large is here, and can be saved.
          onRefused={(why) => why !== 'tooLarge' && onClose(why)}
        />
        {isProtected(message) && <Countdown message={message} drawnAt={drawnAt} onTimeUp={() => onClose()} />}
      </div>
    </PictureFrame>
  );
}

interface CountdownProps {
  message: ChatMessage;
  drawnAt: number | null;
  onTimeUp: () => void;
}

function Countdown({ message, drawnAt, onTimeUp }: CountdownProps) {
  const left = useCountdown(message, onTimeUp, drawnAt);
  if (left === null) return null;
  return (
    <div className={styles.countdown}>
      <TimedRing left={left} total={message.photoTtlSeconds} size={58} stroke={4} />
    </div>
  );
}

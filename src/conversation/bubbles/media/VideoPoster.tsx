/*
 * Shows the poster of a message's video, or a camera symbol where there is none.
 */
import Camera from '~icons/material-symbols/videocam-outline-rounded';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { mediaOf } from '../../../messages/mediaOf.ts';
import { ChatMediaImage } from './ChatMediaImage.tsx';
import styles from './overPictures.module.css';

/** The still of a message's video, filling its parent. */
export function VideoPoster({ message }: { message: ChatMessage }) {
  // An attachment's own answer counts even when it is false. The poster's address is consulted
  // only where the attachment or its answer is absent.
  const hasPoster = message.attachment?.hasPoster ?? Boolean(message.media?.posterUrl);
  if (hasPoster) return <ChatMediaImage media={mediaOf(message)} variant="poster" />;
  return (
    <span className={styles.noPoster}>
      <Camera aria-hidden="true" width={34} height={34} opacity={0.4} />
    </span>
  );
}

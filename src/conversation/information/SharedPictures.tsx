/*
 * Lays the media of the messages out as tiles, in rows as wide as the measured space. Each message
 * with media gives one aspect ratio, the packing answers with rows of indexes and sizes, and the
 * index leads back to the message. A tap on a tile opens its message.
 */
import { useState } from 'react';
import { readableDuration } from '../../messages/ChatAttachment.ts';
import type { ChatMedia } from '../../messages/ChatMedia.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { PackedIntoRows } from '../../messages/PackedIntoRows.ts';
import { MeasuredSize, type Size } from '../../ui/elements/MeasuredSize.tsx';
import { ChatMediaImage } from '../bubbles/media/ChatMediaImage.tsx';
import { VideoPlayMark } from '../bubbles/media/VideoPlayMark.tsx';
import { VideoPoster } from '../bubbles/media/VideoPoster.tsx';
import type { SharedActions } from './SharedActions.ts';
import styles from './SharedPictures.module.css';
import { useSharedPresses } from './useSharedPresses.ts';

/**
 * Taken off the measured width before packing: of 400 pixels, 388 are left for the tiles.
 */
const sides = 12;

/** Pictures or videos in rows that fill the width. */
export function SharedPictures({
  messages,
  actions,
}: {
  messages: readonly ChatMessage[];
  actions: SharedActions;
}) {
  // Zero until the first measurement, so the packing is first called with a width of -12 and has
  // to bear that.
  const [width, setWidth] = useState(0);
  // The ratios are made from this list, so an index from the packing belongs to shown. Used on
  // messages, it would point to the wrong one as soon as a message without media was left out.
  const shown = messages.flatMap((message) => (message.media ? { message, media: message.media } : []));
  // A picture of 1600 by 900 gives about 1.78.
  const aspects = shown.map(({ media }) => media.width / media.height);
  return (
    <MeasuredSize className={styles.rows} onSizeChanged={(size) => setWidth(size.width)}>
      {PackedIntoRows.pack(aspects, width - sides).map((row) => (
        <div key={row[0]?.index} className={styles.row}>
          {row.map(({ index, ...size }) => {
            const one = shown[index];
            return one && <OneOfThem key={one.message.id} {...one} size={size} actions={actions} />;
          })}
        </div>
      ))}
    </MeasuredSize>
  );
}

interface OneOfThemProps {
  message: ChatMessage;
  media: ChatMedia;
  size: Size;
  actions: SharedActions;
}

function OneOfThem({ message, media, size, actions }: OneOfThemProps) {
  const presses = useSharedPresses(message, actions, () => actions.open(message));
  // A video is drawn from its message as a poster with its length on top, a picture from its media
  // record as a thumbnail.
  const isVideo = media.kind === 'video';
  return (
    <div {...presses} className={styles.tile} style={size} title="Open this">
      {isVideo ? <VideoPoster message={message} /> : <ChatMediaImage media={media} variant="thumb" />}
      {isVideo && (
        <span className={styles.video} aria-hidden="true">
          {readableDuration(media.durationMs)}
          <VideoPlayMark size={34} />
        </span>
      )}
    </div>
  );
}

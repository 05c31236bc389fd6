/*
 * Draws one picture or video of the gallery as a toggle button. A tile starts with an empty marker
 * watched by useIsNear, and only once that reports nearness does it mount the thumbnail, which
 * then asks the item for its picture. Choosing goes straight to the shared picking object, and the
 * result comes back as the place prop.
 */
import { memo, useEffect, useState } from 'react';
import Broken from '~icons/material-symbols/broken-image-outline-rounded';
import Movie from '~icons/material-symbols/movie-outline-rounded';
import { BlobImage } from '../../../account/pictures/BlobImage.tsx';
import { readableDuration } from '../../../messages/ChatAttachment.ts';
import { useIsNear } from '../../../ui/useIsNear.ts';
import { VideoPlayMark } from '../../bubbles/media/VideoPlayMark.tsx';
import styles from './GalleryGrid.module.css';
import type { GalleryItem } from './GalleryItem.ts';
import type { GalleryPicking } from './GalleryPicking.ts';

interface GalleryTileProps {
  item: GalleryItem;
  index: number;
  /** Among the chosen, counted from 1; 0 when it is not chosen. */
  place: number;
  picking: GalleryPicking;
}

export const GalleryTile = memo(function GalleryTile({ item, index, place, picking }: GalleryTileProps) {
  const [isNear, watch] = useIsNear();
  // A video whose duration is 0 gets no length, neither in the corner nor in the spoken label.
  const length = item.isVideo && item.durationMs > 0 ? readableDuration(item.durationMs) : undefined;
  return (
    <button
      type="button"
      className={styles.tile}
      aria-label={`${item.isVideo ? 'Video' : 'Photo'} ${index + 1}${length ? `, ${length}` : ''}`}
      aria-pressed={place > 0}
      onClick={() => picking.toggle(item)}
    >
      {isNear ? <Thumbnail item={item} /> : <span ref={watch} />}
      {item.isVideo && <VideoPlayMark />}
      {length && <span className={styles.length}>{length}</span>}
      <span className={styles.place}>{place > 0 && place}</span>
    </button>
  );
});

function Thumbnail({ item }: { item: GalleryItem }) {
  // Undefined while loading, null when there is no picture or it could not be drawn, otherwise the
  // picture. Null leads to an icon, undefined to nothing.
  const [picture, setPicture] = useState<Blob | null>();
  // The void matters: React would take a returned promise for a cleanup function.
  useEffect(() => void item.thumbnail().then(setPicture), [item]);
  if (picture === undefined) return null;
  if (picture === null) return item.isVideo ? <Movie aria-hidden="true" /> : <Broken aria-hidden="true" />;
  return (
    <BlobImage picture={picture} alt="" decoding="async" draggable={false} onError={() => setPicture(null)} />
  );
}

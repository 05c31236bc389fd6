/*
 * Draws the gallery as a scrolling grid: an optional camera tile, the items listed by `picking`,
 * then the caller's own tiles. It holds no state itself: scrolling asks `picking` for more, and
 * what that loads comes back through its state.
 */
import type { ReactNode } from 'react';
import Camera from '~icons/material-symbols/photo-camera-outline-rounded';
import type { Glyph } from '../../../ui/elements/symbolInstead.tsx';
import { useValue } from '../../../ui/useValue.ts';
import styles from './GalleryGrid.module.css';
import type { GalleryPicking } from './GalleryPicking.ts';
import { GalleryTile } from './GalleryTile.tsx';

export interface GalleryGridProps {
  picking: GalleryPicking;
  /** Without it there is no camera tile. */
  onCamera: (() => void) | undefined;
  /** Tiles behind the items. */
  children?: ReactNode;
}

/**
 * Distance from the foot, in CSS pixels, at which the next page is asked for.
 */
const nearTheEnd = 600;

export function GalleryGrid({ picking, onCamera, children }: GalleryGridProps) {
  // A tile's place is its index in `chosen` plus one, so the first one chosen gets 1 and one that
  // isn't chosen gets 0.
  const { items, chosen } = useValue(picking.state);
  return (
    <div
      className={styles.scroller}
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        // Scroll events come in quick succession, but `loadMore` ignores calls while a page is on
        // its way or after the last one. With a height of 3000 and 800 in view, it asks at a
        // scrollTop of 1700 (500 left), not at 1500 (700 left).
        if (scrollHeight - scrollTop - clientHeight < nearTheEnd) void picking.loadMore();
      }}
    >
      <div className={styles.grid}>
        {onCamera && <ActionTile icon={Camera} label="Camera" testId="gallery-camera" onPress={onCamera} />}
        {items.map((item, index) => (
          <GalleryTile key={item.id} {...{ item, index, picking }} place={chosen.indexOf(item) + 1} />
        ))}
        {children}
      </div>
    </div>
  );
}

export function ActionTile(props: { icon: Glyph; label: string; testId: string; onPress: () => void }) {
  return (
    <button type="button" className={styles.tile} data-testid={props.testId} onClick={props.onPress}>
      <props.icon aria-hidden="true" />
      {props.label}
    </button>
  );
}

import type { ReactNode } from 'react';
import type { GeoPoint } from '../GeoPoint.ts';
import { SlippyMap } from '../map/SlippyMap.tsx';
import styles from './cards.module.css';
import { PlacePin } from './PlacePin.tsx';

interface PlaceMapCardProps {
  place: GeoPoint;
  /** What a screen reader calls the map. */
  label: string;
  onTap?: (() => void) | undefined;
  live?: boolean;
  footer?: ReactNode;
  /** The card's, where there is that much room. */
  width?: number;
  /** The map's. */
  height?: number;
}

/** A small map of one place, which does not move. */
export function PlaceMapCard({
  place,
  label,
  onTap,
  live = false,
  footer,
  width = 232,
  height = 148,
}: PlaceMapCardProps) {
  return (
    <div className={styles.card} style={{ width }} data-testid="place-card">
      <div className={styles.frame} style={{ height }}>
        <SlippyMap label={label} centre={place} zoom={15.5} interactive={false}>
          <PlacePin at={place} live={live} />
        </SlippyMap>
        {live && <span className={styles.badge}>Live</span>}
        {onTap && (
          <button type="button" className={styles.surface} aria-label="Open the map" onClick={onTap} />
        )}
      </div>
      {footer}
    </div>
  );
}

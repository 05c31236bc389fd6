/*
 * Marks one place on a map in layer 1, styled differently while the place is live.
 */
import type { GeoPoint } from '../GeoPoint.ts';
import { MapMarker } from '../map/MapMarker.tsx';
import styles from './cards.module.css';

export function PlacePin({ at, live }: { at: GeoPoint; live: boolean }) {
  return (
    <MapMarker at={at} layer={1}>
      <span className={live ? styles.livePin : styles.pin} data-testid="place-pin" />
    </MapMarker>
  );
}

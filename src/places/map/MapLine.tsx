/*
 * Draws a line between two geographic points as an SVG inside a `MapMarker` at the first, so the
 * engine places it like a marker. Only the offset to the second point is worked out here, again
 * after each camera change.
 */
import { useEffect, useReducer } from 'react';
import type { GeoPoint } from '../GeoPoint.ts';
import { MapMarker } from './MapMarker.tsx';
import styles from './SlippyMap.module.css';
import { useMap } from './useMap.ts';

/** A straight line, under the markers. */
export function MapLine({ from, to }: { from: GeoPoint; to: GeoPoint }) {
  const map = useMap();
  const [, drawAgain] = useReducer((frames: number) => frames + 1, 0);
  useEffect(() => {
    const following = map.moves.subscribe(drawAgain);
    return () => following.unsubscribe();
  }, [map]);

  const [[fromX, fromY], [toX, toY]] = [map.pixelOf(from), map.pixelOf(to)];
  // The SVG's origin lies on `from`, so only the far end is needed: pixels 100, 80 and 160, 50
  // give 60 and -30.
  const ends = { x2: toX - fromX, y2: toY - fromY };
  return (
    <MapMarker at={from} layer={-1}>
      <svg className={styles.line} width="1" height="1" aria-hidden="true" data-testid="map-line">
        <line {...ends} stroke="#ffffff" strokeOpacity="0.7" strokeWidth="7" />
        <line {...ends} stroke="var(--primary)" strokeOpacity="0.85" strokeWidth="4" />
      </svg>
    </MapMarker>
  );
}

import { type ReactNode, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import type { GeoPoint } from '../GeoPoint.ts';
import styles from './SlippyMap.module.css';
import { useMap } from './useMap.ts';

interface MapMarkerProps {
  at: GeoPoint;
  /** A higher one lies over a lower one. */
  layer?: number;
  children: ReactNode;
}

/** Stands upright on the map, with the middle of what it holds on the point. */
export function MapMarker({ at: { latitude, longitude }, layer = 0, children }: MapMarkerProps) {
  const map = useMap();
  const [element] = useState(() =>
    Object.assign(document.createElement('div'), { className: styles.marker }),
  );
  useLayoutEffect(() => {
    element.style.zIndex = `${layer}`;
    map.placeMarker(element, { latitude, longitude });
  }, [map, element, latitude, longitude, layer]);
  useLayoutEffect(() => () => map.removeMarker(element), [map, element]);
  return createPortal(children, element);
}

import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { buildSettings } from '../../network/buildSettings.ts';
import { LaterCode, useCode } from '../../ui/LaterCode.ts';
import { useIsNear } from '../../ui/useIsNear.ts';
import type { GeoPoint } from '../GeoPoint.ts';
import type { MapCamera } from './MapCamera.ts';
import type { MapEngine } from './MapEngine.ts';
import styles from './SlippyMap.module.css';
import type { TileLook } from './tileLooks.ts';
import { useIsDark } from './useIsDark.ts';
import { ThisMap } from './useMap.ts';

const engine = new LaterCode(() => import('./MapEngine.ts'));

export interface SlippyMapProps {
  /** What a screen reader calls it. */
  label: string;
  /** Where the camera starts. A map without gestures follows it. */
  centre: GeoPoint;
  zoom: number;
  minZoom?: number;
  maxZoom?: number;
  /** Panning, zooming and turning, by finger, mouse and keys. */
  interactive?: boolean;
  /** Unless given, night in the dark theme. */
  look?: TileLook;
  /** Shows where a tile is missing. */
  background?: string;
  /** Named beside the source of the tiles. `--map-credit-bottom` lifts both over what covers the map's foot. */
  alsoCredit?: string;
  /** Gives it its size; without one it fills its parent. */
  className?: string | undefined;
  /** Told the camera once the map stands, and null when it goes. */
  onCamera?: (camera: MapCamera | null) => void;
  /** `MapMarker`s, `MapLine`s and whatever else asks `useMap`. They are drawn once the map stands. */
  children?: ReactNode;
}

/** Every map of the app. */
export function SlippyMap({
  label,
  centre,
  zoom,
  minZoom = 2,
  maxZoom = 20,
  interactive = true,
  look,
  background,
  alsoCredit,
  className = styles.filling,
  onCamera,
  children,
}: SlippyMapProps) {
  const target = useRef<HTMLDivElement>(null);
  const [map, setMap] = useState<MapEngine | null>(null);
  const themeLook = useIsDark() ? 'night' : 'day';
  const shownLook = look ?? themeLook;

  const setup = useEffectEvent(() => ({ centre, zoom, minZoom, maxZoom, interactive }));
  const { code, isLate } = useCode(engine);
  const [isNear, watch] = useIsNear();
  // A chat can hold hundreds of still maps. One with gestures must not forget where it was moved.
  const isWanted = isNear || interactive;
  useEffect(() => {
    if (!code || !isWanted || !target.current) return;
    const made = new code.MapEngine(target.current, setup());
    setMap(made);
    return () => {
      made.dispose();
      setMap(null);
    };
  }, [code, isWanted]);

  const tell = useEffectEvent((camera: MapCamera | null) => onCamera?.(camera));
  useEffect(() => {
    if (!map) return;
    tell(map);
    return () => tell(null);
  }, [map]);

  useEffect(() => map?.showTiles(shownLook), [map, shownLook]);

  const { latitude, longitude } = centre;
  useEffect(() => {
    if (!interactive) map?.move({ latitude, longitude }, zoom);
  }, [map, interactive, latitude, longitude, zoom]);

  const named = { 'aria-label': label };
  return (
    <div ref={watch} className={`${styles.map} ${className}`} style={{ background }} data-look={shownLook}>
      <div
        ref={target}
        className={styles.view}
        data-interactive={interactive || undefined}
        // A sheet around the map must not take a drag for its own.
        data-base-ui-swipe-ignore={interactive || undefined}
        {...(interactive ? { role: 'application', tabIndex: 0, ...named } : { role: 'img', ...named })}
      />
      {isLate && !code && <p className={styles.late}>The map could not be loaded yet.</p>}
      {map && <ThisMap value={map}>{children}</ThisMap>}
      <small className={styles.credit}>
        {[buildSettings.mapCredit, alsoCredit].filter(Boolean).join(' · ')}
      </small>
    </div>
  );
}

import type { Observable } from 'rxjs';
import type { GeoPoint } from '../GeoPoint.ts';

export interface CameraMove {
  /** Without it, the camera is there at once. */
  readonly durationMs?: number;
}

export interface CameraFit extends CameraMove {
  /** In pixels: one for all sides, or top, right, bottom and left. */
  readonly padding?: number | readonly [number, number, number, number];
  readonly maxZoom?: number;
}

/** What a map looks at. */
export interface MapCamera {
  readonly centre: GeoPoint;
  readonly zoom: number;
  /** Degrees, clockwise. */
  readonly rotation: number;
  /** West, south, east and north of all that is in view. Across the date line, the longitudes pass ±180. */
  readonly bounds: [number, number, number, number];
  /** When somebody moved it by hand last: now, while a finger is on it. Zero if nobody has. */
  readonly touchedAt: number;
  /** After each frame in which the camera or the map's size has changed. */
  readonly moves: Observable<void>;
  /** Each time that it comes to rest. */
  readonly rests: Observable<void>;
  /** Keeps the zoom unless one is given. */
  move(to: GeoPoint, zoom?: number, how?: CameraMove): void;
  /** False, and the camera stays, where there is no point or no room. */
  fit(points: readonly GeoPoint[], how?: CameraFit): boolean;
  /** From the map's top left corner. */
  pixelOf(point: GeoPoint): [number, number];
}

import { Subject } from 'rxjs';
import type { GeoPoint } from '../places/GeoPoint.ts';
import type { CameraFit, MapCamera } from '../places/map/MapCamera.ts';

/** A camera that is at once wherever it is sent, over a square of 512 pixels. */
export class CameraInTest implements MapCamera {
  centre: GeoPoint = { latitude: 0, longitude: 0 };
  zoom = 5;
  readonly rotation = 0;
  touchedAt = 0;
  readonly moves = new Subject<void>();
  readonly rests = new Subject<void>();
  fitted: readonly GeoPoint[] = [];
  hasRoom = true;

  get bounds(): [number, number, number, number] {
    const { latitude, longitude } = this.centre;
    const half = 360 / 2 ** this.zoom;
    return [longitude - half, latitude - half, longitude + half, latitude + half];
  }

  move(to: GeoPoint, zoom = this.zoom): void {
    this.centre = { latitude: to.latitude, longitude: to.longitude };
    this.zoom = zoom;
    this.moves.next();
    this.rests.next();
  }

  fit(points: readonly GeoPoint[], { maxZoom }: CameraFit = {}): boolean {
    if (!this.hasRoom || !points[0]) return false;
    this.fitted = points;
    this.move(points[0], maxZoom);
    return true;
  }

  pixelOf({ latitude, longitude }: GeoPoint): [number, number] {
    const [west, south, east, north] = this.bounds;
    return [(512 * (longitude - west)) / (east - west), (512 * (north - latitude)) / (north - south)];
  }
}

import { EMPTY, fromEvent, map, type Observable } from 'rxjs';
import type { Vector } from './compassChannel.ts';

/** In m/s². A device without sensors tells of one motion with neither, which is no free fall. */
export interface Motion {
  /** Without gravity. */
  readonly linear: Vector | null;
  readonly raw: Vector | null;
}

/** How the device is moved. A page hears that by itself, on a phone too. */
export const deviceMotions: Observable<Motion> =
  typeof window === 'undefined'
    ? EMPTY
    : fromEvent<DeviceMotionEvent>(window, 'devicemotion').pipe(
        map((event) => ({
          linear: vectorOf(event.acceleration),
          raw: vectorOf(event.accelerationIncludingGravity),
        })),
      );

function vectorOf(reading: DeviceMotionEventAcceleration | null): Vector | null {
  const { x = null, y = null, z = null } = reading ?? {};
  return x === null || y === null || z === null ? null : [x, y, z];
}

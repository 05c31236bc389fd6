import { EMPTY, filter, fromEvent, map, type Observable } from 'rxjs';
import { hostLink } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { readObject } from '../readers.ts';

/** Along the device's axes: to its right, to its upper edge, out of its screen. */
export type Vector = readonly [x: number, y: number, z: number];

export interface SensorSample {
  readonly sensor: 'accelerometer' | 'magnetometer';
  readonly vector: Vector;
}

const samples: Observable<SensorSample> = hostLink.events('corvane/compass').pipe(
  map(readSample),
  filter((sample) => sample !== null),
);

const headings: Observable<number> =
  inAndroidHost || typeof window === 'undefined'
    ? EMPTY
    : fromEvent<DeviceOrientationEvent>(window, 'deviceorientationabsolute').pipe(
        map(headingOf),
        filter((heading) => heading !== null),
      );

/** A phone gives its sensors' samples, a browser only a finished heading. Without a compass both are silent. */
export const compassChannel = {
  samples,
  /** Of the device's upper edge, in degrees clockwise from north, whenever it changes. */
  headings,
};

function readSample(event: unknown): SensorSample | null {
  const { sensor, x, y, z } = readObject(event) ?? {};
  if (sensor !== 'accelerometer' && sensor !== 'magnetometer') return null;
  if (typeof x !== 'number' || typeof y !== 'number' || typeof z !== 'number') return null;
  return { sensor, vector: [x, y, z] };
}

function headingOf({ alpha, beta }: DeviceOrientationEvent): number | null {
  if (alpha === null) return null;
  // Tipped past upright, the upper edge points backwards.
  return (Math.abs(beta ?? 0) > 90 ? 540 - alpha : 360 - alpha) % 360;
}

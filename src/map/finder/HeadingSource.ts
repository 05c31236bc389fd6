import { interval, map, merge, type Observable, Subject, type Subscription, withLatestFrom } from 'rxjs';
import { compassChannel, type SensorSample, type Vector } from '../../host/channels/compassChannel.ts';
import { normaliseDegrees } from '../../host/greatCircle.ts';
import { whileInFront } from '../../host/whileInFront.ts';
import { headingFromVectors } from './headingFromVectors.ts';

export interface HeadingReading {
  /** Where the top of the screen points, clockwise from magnetic north. */
  readonly degrees: number;
  /** False when the field is too weak or too strong to be the earth's. A browser doesn't tell, and so never warns. */
  readonly magneticFieldOk: boolean;
}

const smooth = (before: number | undefined, sample: number) =>
  before === undefined ? sample : 0.8 * before + 0.2 * sample;

/** A steady compass heading. Without a compass it stays silent. */
export class HeadingSource {
  private readonly readings = new Subject<HeadingReading>();
  readonly stream: Observable<HeadingReading> = this.readings;

  private readonly compass: typeof compassChannel;
  private readonly vectors: Partial<Record<SensorSample['sensor'], Vector>> = {};
  private sine: number | undefined;
  private cosine: number | undefined;
  private listening: Subscription | undefined;

  constructor(compass = compassChannel) {
    this.compass = compass;
  }

  start(): void {
    // A browser tells only of changes; smoothed just then, the needle would stop short.
    const steadyHeadings = interval(100).pipe(
      withLatestFrom(this.compass.headings),
      map(([, degrees]) => ({ degrees, magneticFieldOk: true })),
    );
    const fromSensors = this.compass.samples.pipe(map((sample) => this.readSensors(sample)));
    this.listening ??= whileInFront(merge(steadyHeadings, fromSensors)).subscribe(
      (raw) => raw && this.publish(raw),
    );
  }

  dispose(): void {
    this.listening?.unsubscribe();
    this.readings.complete();
  }

  private readSensors({ sensor, vector: [x, y, z] }: SensorSample): HeadingReading | null {
    const before = this.vectors[sensor];
    this.vectors[sensor] = [smooth(before?.[0], x), smooth(before?.[1], y), smooth(before?.[2], z)];
    const { magnetometer, accelerometer } = this.vectors;
    if (!magnetometer || !accelerometer) return null;
    const degrees = headingFromVectors(magnetometer, accelerometer);
    const microtesla = Math.hypot(...magnetometer);
    return degrees === null ? null : { degrees, magneticFieldOk: microtesla > 20 && microtesla < 75 };
  }

  /** Smoothed as sine and cosine, so that the way from 359 to 1 leads through north. */
  private publish({ degrees, magneticFieldOk }: HeadingReading): void {
    // The sensors don't turn with the screen, but the arrow does.
    const radians = ((degrees + (globalThis.screen?.orientation?.angle ?? 0)) * Math.PI) / 180;
    this.sine = smooth(this.sine, Math.sin(radians));
    this.cosine = smooth(this.cosine, Math.cos(radians));
    const steady = normaliseDegrees((Math.atan2(this.sine, this.cosine) * 180) / Math.PI);
    this.readings.next({ degrees: steady, magneticFieldOk });
  }
}

import type { Vector } from '../../host/channels/compassChannel.ts';
import { hardestShake, lightestShake, type ShakeSettings } from './ShakeSettings.ts';

/** In g: the length of the smoothed acceleration, and how strong it is along each axis. */
interface UserSample {
  readonly atMs: number;
  readonly mag: number;
  readonly ax: number;
  readonly ay: number;
  readonly az: number;
}

type Measure = Exclude<keyof UserSample, 'atMs'>;

const gravity = 9.80665;
const newestWeight = 0.85;
const windowMs = 80;
const freeFallG = 0.35;
const fallMs = 800;
const lightestImpact = 3;
/** What lasts, or goes along one axis, counts at these shares of the threshold. */
const [sustainedShare, axisShare] = [0.6, 0.75];

const inG = ([x, y, z]: Vector): Vector => [x / gravity, y / gravity, z / gravity];
const shareOf = (threshold: number, share: number) => Math.max(lightestShake, threshold * share);

/** Tells from an unbroken run of sensor readings whether the device was shaken, or struck. */
export class MotionJudge {
  private readonly samples: UserSample[] = [];
  private smooth: Vector = [0, 0, 0];
  private freeFallAt = Number.NEGATIVE_INFINITY;
  private lastRaw: { readonly vector: Vector; readonly atMs: number } | null = null;

  /** Takes a reading without gravity. */
  isShaken(linear: Vector, now: number, { simpleMode, magG, xG, yG, zG }: ShakeSettings): boolean {
    this.add(inG(linear), now);
    if (this.samples.length < 2) return false;
    const reaches = (measure: Measure, threshold: number) =>
      this.peak(measure) >= threshold || this.rms(measure) >= shareOf(threshold, sustainedShare);
    if (!simpleMode) return reaches('ax', xG) || reaches('ay', yG) || reaches('az', zG);
    const strongestAxis = Math.max(this.peak('ax'), this.peak('ay'), this.peak('az'));
    return reaches('mag', magG) || strongestAxis >= shareOf(magG, axisShare);
  }

  /** Takes a reading with gravity: an impact after a fall counts, and so does a sudden blow. */
  isStruck(raw: Vector, now: number, { simpleMode, magG, xG, yG, zG }: ShakeSettings): boolean {
    const vector = inG(raw);
    const force = Math.hypot(...vector);
    if (force < freeFallG) this.freeFallAt = now;
    const jerk = this.jerkTo(vector, now);
    this.lastRaw = { vector, atMs: now };

    const base = simpleMode ? magG : (xG + yG + zG) / 3;
    const jerkGPerS = 12 + (20 * (base - lightestShake)) / (hardestShake - lightestShake);
    const hasLanded = now - this.freeFallAt <= fallMs && force >= Math.max(lightestImpact, base);
    const isABlow = this.peak('mag') >= sustainedShare * base && jerk >= jerkGPerS;
    if (hasLanded || isABlow) this.freeFallAt = Number.NEGATIVE_INFINITY;
    return hasLanded || isABlow;
  }

  private add([x, y, z]: Vector, now: number): void {
    const blend = (newest: number, before: number) => newest * newestWeight + before * (1 - newestWeight);
    this.smooth = [blend(x, this.smooth[0]), blend(y, this.smooth[1]), blend(z, this.smooth[2])];
    const mag = Math.hypot(...this.smooth);
    this.samples.push({ atMs: now, mag, ax: Math.abs(x), ay: Math.abs(y), az: Math.abs(z) });
    while (now - (this.samples[0]?.atMs ?? now) > windowMs) this.samples.shift();
  }

  /** In g per second. */
  private jerkTo([x, y, z]: Vector, now: number): number {
    if (!this.lastRaw || now <= this.lastRaw.atMs) return 0;
    const { vector, atMs } = this.lastRaw;
    return Math.hypot(x - vector[0], y - vector[1], z - vector[2]) / ((now - atMs) / 1000);
  }

  private peak(measure: Measure): number {
    return this.samples.reduce((most, sample) => Math.max(most, sample[measure]), 0);
  }

  private rms(measure: Measure): number {
    const squares = this.samples.reduce((sum, sample) => sum + sample[measure] ** 2, 0);
    return Math.sqrt(squares / this.samples.length);
  }
}

import { ago } from './ago.ts';

/** Where the device was at one moment. What it can't tell is null. */
export interface PositionFix {
  readonly latitude: number;
  readonly longitude: number;
  readonly accuracyMetres: number;
  readonly altitudeMetres: number | null;
  readonly metresPerSecond: number | null;
  /** Degrees clockwise from north. */
  readonly heading: number | null;
  readonly at: Date;
}

const minute = 60_000;

export const PositionFix = {
  /** Whoever goes there sees the person. */
  isExact: ({ accuracyMetres }: PositionFix): boolean => accuracyMetres <= 50,

  /** From a mast, it may lie kilometres off. */
  isFarOff: ({ accuracyMetres }: PositionFix): boolean => accuracyMetres > 1000,

  /** One from the time to come was found before the device's clock was set back. */
  isNew: ({ at }: PositionFix): boolean => ago(at) <= minute,

  /** Another one that is rough says less. */
  isSure: (fix: PositionFix | null): fix is PositionFix =>
    fix !== null && PositionFix.isExact(fix) && PositionFix.isNew(fix),

  /** From a mast, while satellites have just said better. */
  saysLessThan: (fix: PositionFix, before: PositionFix | null): boolean =>
    PositionFix.isSure(before) && !PositionFix.isExact(fix),

  /** Whether it may take the place of the one before where nobody sees how rough it is. */
  isNewsAfter(fix: PositionFix, before: Pick<PositionFix, 'accuracyMetres' | 'at'> | null): boolean {
    if (!before || PositionFix.isExact(fix) || fix.accuracyMetres <= before.accuracyMetres) return true;
    return !PositionFix.isFarOff(fix) && Math.abs(fix.at.getTime() - before.at.getTime()) > minute;
  },
};

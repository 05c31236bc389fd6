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

  /** Nobody has walked farther since than a rough place may be off. */
  isRecent: ({ at }: PositionFix): boolean => ago(at) <= 10 * minute,

  /** Another one that is rough says less. */
  isSure: (fix: PositionFix | null): fix is PositionFix =>
    fix !== null && PositionFix.isExact(fix) && PositionFix.isNew(fix),
};

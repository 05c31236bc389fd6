import type { PositionFix } from './PositionFix.ts';

type Place = Pick<PositionFix, 'latitude' | 'longitude'> & Partial<PositionFix>;

/** The device was found here, just now and by satellites unless the test says otherwise. */
export const fixAt = (place: Place): PositionFix => ({
  accuracyMetres: 9,
  altitudeMetres: null,
  metresPerSecond: null,
  heading: null,
  at: new Date(),
  ...place,
});

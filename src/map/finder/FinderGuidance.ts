import { bearingDegrees, distanceMetres, normaliseDegrees } from '../../host/greatCircle.ts';
import type { PositionFix } from '../../host/PositionFix.ts';
import type { TargetPosition } from './FinderTarget.ts';

/** How far a colleague's position can be trusted. `nothing`: theirs or the own one is missing. */
export type FinderTrust = 'nothing' | 'stale' | 'recent' | 'live';

export type FinderReading = { readonly trust: 'nothing' } | Direction;

export interface Direction {
  readonly trust: Exclude<FinderTrust, 'nothing'>;
  /** Degrees clockwise from north. */
  readonly bearing: number;
  /** Degrees clockwise from where the device points. Null without a compass. */
  readonly turn: number | null;
  /** In metres. */
  readonly distance: number;
  readonly accuracyMetres: number | null;
  readonly ageSeconds: number;
  /** For how many metres both positions together may be wrong, where that is more than the distance. */
  readonly unsureBy: number | null;
}

type Me = Pick<PositionFix, 'latitude' | 'longitude' | 'accuracyMetres'>;

export const FinderGuidance = {
  read(heading: number | null, me: Me | null, target: TargetPosition | null): FinderReading {
    if (!me || !target) return { trust: 'nothing' };
    const { lat, lng, ageSeconds, accuracyM } = target;
    const bearing = bearingDegrees(me.latitude, me.longitude, lat, lng);
    const distance = distanceMetres(me.latitude, me.longitude, lat, lng);
    const unsureBy = me.accuracyMetres + (accuracyM ?? 0);
    return {
      trust: ageSeconds <= 60 ? 'live' : ageSeconds <= 900 ? 'recent' : 'stale',
      bearing,
      turn: heading === null ? null : normaliseDegrees(bearing - heading),
      distance,
      unsureBy: unsureBy > distance ? unsureBy : null,
      accuracyMetres: accuracyM,
      ageSeconds,
    };
  },

  ageLabel(seconds: number): string {
    if (seconds < 45) return 'just now';
    if (seconds < 3600) return `${Math.trunc(seconds / 60)} min ago`;
    if (seconds < 86_400) return `${Math.trunc(seconds / 3600)} h ago`;
    return `${Math.trunc(seconds / 86_400)} d ago`;
  },
};

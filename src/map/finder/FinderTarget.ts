import { readObject } from '../../host/readers.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { intAt, realAt } from '../../messages/fields.ts';
import { type JsonObject, unreadable } from '../../network/contractReaders.ts';
import { readPlace } from '../../network/readPlace.ts';

export interface TargetPosition {
  readonly lat: number;
  readonly lng: number;
  /** How old it was when the server answered. */
  readonly ageSeconds: number;
  readonly accuracyM: number | null;
}

/** A colleague whom one may be walked to. */
export interface FinderTarget {
  readonly userId: number;
  readonly name: string;
  /** Their team, branch or channel, as the server words it. */
  readonly scope: string | null;
  readonly position: TargetPosition | null;
  /** How the position was come by. */
  readonly source: string | null;
}

export const FinderTarget = {
  /** Throws a SyntaxError for a field of the wrong type: nobody walks by a guess. */
  fromJson(json: JsonObject): FinderTarget {
    const place = readObject(json.position) ?? {};
    const userId = intAt(json, 'user_id') ?? 0;
    const name = textOrNull(json, 'name') ?? '';
    intAt(place, 'observed_by');
    return {
      userId,
      name: DirectoryNames.instance.nameOr(name, userId) || 'Unknown',
      scope: textOrNull(json, 'scope'),
      position: positionIn(place),
      source: textOrNull(place, 'source'),
    };
  },

  /** The position is only the middle of the area from which their phone could reach a mast. */
  isADistrict: ({ source }: FinderTarget): boolean => source === 'area',

  wasSeenByABystander: ({ source }: FinderTarget): boolean => source === 'seen_nearby',
};

function positionIn(place: JsonObject): TargetPosition | null {
  const { lat, lng, age_seconds: age } = place;
  const spot = readPlace(lat, lng);
  if (!spot) return null;
  const ageSeconds = typeof age === 'number' ? Math.trunc(age) : 0;
  const { latitude, longitude } = spot;
  return { lat: latitude, lng: longitude, ageSeconds, accuracyM: realAt(place, 'accuracy_m') };
}

function textOrNull(json: JsonObject, key: string): string | null {
  const value = json[key] ?? null;
  return value === null || typeof value === 'string' ? value : unreadable(`${key} must be a text.`);
}

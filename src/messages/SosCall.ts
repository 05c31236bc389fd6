import type { JsonObject } from '../network/contractReaders.ts';
import { noPlace, readPlace } from '../network/readPlace.ts';
import { intAt, timeAt } from './fields.ts';

/** When and where somebody asked for help. */
export interface SosCall {
  readonly askedAt: Date | null;
  readonly latitude: number | null;
  readonly longitude: number | null;
  readonly accuracyM: number | null;
  /** False when the position is only the last one that was known. */
  readonly live: boolean;
  readonly positionAt: Date | null;
}

export function sosCallFrom(json: JsonObject | null): SosCall | null {
  if (!json) return null;
  return {
    askedAt: timeAt(json, 'asked_at'),
    ...(readPlace(json.latitude, json.longitude) ?? noPlace),
    accuracyM: intAt(json, 'accuracy_m'),
    live: json.position_source !== 'last_known',
    positionAt: timeAt(json, 'position_at'),
  };
}

export function placeIsFromBefore({ latitude, longitude, live }: SosCall): boolean {
  return latitude !== null && longitude !== null && !live;
}

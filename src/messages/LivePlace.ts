/*
 * Turns the server's record of a moving position into a `LivePlace`, with a fallback for fields
 * that are missing.
 */
import type { JsonObject } from '../network/contractReaders.ts';
import { noPlace, readPlace } from '../network/readPlace.ts';
import { intAt, timeAt } from './fields.ts';

/** A place that is shared for a time, and moves with its sender. */
export interface LivePlace {
  readonly sharing: boolean;
  /**
   * Zero where the server sends none.
   */
  readonly secondsLeft: number;
  readonly latitude: number | null;
  readonly longitude: number | null;
  readonly movedAt: Date | null;
  readonly stopped: boolean;
}

export function livePlaceFrom(json: JsonObject | null): LivePlace | null {
  // No record gives null, whereas an empty one gives a place that is neither `sharing` nor
  // `stopped`: both need a literal true.
  if (!json) return null;
  return {
    sharing: json.sharing === true,
    secondsLeft: intAt(json, 'seconds_left') ?? 0,
    ...(readPlace(json.latitude, json.longitude) ?? noPlace),
    movedAt: timeAt(json, 'moved_at'),
    stopped: json.stopped === true,
  };
}

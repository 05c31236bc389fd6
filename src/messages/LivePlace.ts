import type { JsonObject } from '../network/contractReaders.ts';
import { intAt, realAt, timeAt } from './fields.ts';

/** A place that is shared for a time, and moves with its sender. */
export interface LivePlace {
  readonly sharing: boolean;
  readonly secondsLeft: number;
  readonly latitude: number | null;
  readonly longitude: number | null;
  readonly movedAt: Date | null;
  readonly stopped: boolean;
}

export function livePlaceFrom(json: JsonObject | null): LivePlace | null {
  if (!json) return null;
  return {
    sharing: json.sharing === true,
    secondsLeft: intAt(json, 'seconds_left') ?? 0,
    latitude: realAt(json, 'latitude'),
    longitude: realAt(json, 'longitude'),
    movedAt: timeAt(json, 'moved_at'),
    stopped: json.stopped === true,
  };
}

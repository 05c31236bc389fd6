/*
 * Reads a position whose coordinates are plain numbers, unlike those of SosModel, which may be
 * null. They count only as a pair: latitude 54 with longitude 1e15 becomes 0, 0.
 */
import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import { readPlace, readReal } from '../../network/readPlace.ts';

export interface UserGeoLocation {
  readonly latitude: number;
  readonly longitude: number;
  /** What found the position. */
  readonly source: string;
}

export const UserGeoLocation = {
  /** No place reads as zero. */
  fromJson: (json: JsonObject): UserGeoLocation => ({
    ...(readPlace(readReal(json.latitude), readReal(json.longitude)) ?? { latitude: 0, longitude: 0 }),
    source: textForm(json.source),
  }),

  toJson: ({ latitude, longitude, source }: UserGeoLocation) => ({ latitude, longitude, source }),
};

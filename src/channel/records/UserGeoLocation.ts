import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import { readReal } from './payloadReaders.ts';

export interface UserGeoLocation {
  readonly latitude: number;
  readonly longitude: number;
  /** What found the position. */
  readonly source: string;
}

export const UserGeoLocation = {
  fromJson: (json: JsonObject): UserGeoLocation => ({
    latitude: readReal(json.latitude) ?? 0,
    longitude: readReal(json.longitude) ?? 0,
    source: textForm(json.source),
  }),

  toJson: ({ latitude, longitude, source }: UserGeoLocation) => ({ latitude, longitude, source }),
};

/*
 * Reads a running SOS and writes it back. Coordinates may come nested under location or flat
 * beside the name, but go out nested.
 */
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { noPlace, readPlace, readReal } from '../../network/readPlace.ts';

/** A member's SOS that is running on the channel. */
export interface SosModel {
  readonly room: string;
  readonly name: string;
  readonly socketId: string;
  readonly latitude: number | null;
  readonly longitude: number | null;
}

export const SosModel = {
  fromJson(payload: unknown): SosModel | null {
    const json = readObject(payload);
    // Where location is no object, this is null, and the optional chaining below falls back to the
    // flat coordinates.
    const location = readObject(json?.location);
    return (
      json && {
        room: textForm(json.room),
        name: textForm(json.name),
        socketId: textForm(json.socket_id ?? json.socketId),
        ...(readPlace(
          readReal(location?.latitude) ?? readReal(json.latitude),
          readReal(location?.longitude) ?? readReal(json.longitude),
        ) ?? noPlace),
      }
    );
  },

  // One null coordinate is enough to leave location out. The comparison with null keeps 0, a real
  // coordinate that a truthiness test would lose.
  toJson: ({ room, name, socketId, latitude, longitude }: SosModel) => ({
    room,
    name,
    socket_id: socketId,
    ...(latitude !== null && longitude !== null && { location: { latitude, longitude } }),
  }),
};

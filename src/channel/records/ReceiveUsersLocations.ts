/*
 * Reads and writes where a member is, leaving the coordinates to UserGeoLocation. A missing room,
 * name or id becomes an empty text, not null.
 */
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import type { SentName } from './SentName.ts';
import { UserGeoLocation } from './UserGeoLocation.ts';

/** Where a member is. */
export interface ReceiveUsersLocations {
  readonly room: string;
  readonly name: SentName;
  readonly socketId: string;
  readonly location: UserGeoLocation;
}

export const ReceiveUsersLocations = {
  fromJson(payload: unknown): ReceiveUsersLocations | null {
    const json = readObject(payload);
    // A missing location becomes an empty object and ends as 0, 0, while one that was sent but is
    // no object, such as 'harbour', makes the whole record null.
    const location = readObject(json?.location ?? {});
    // Without json the line above still yields an object, so json needs its own check.
    if (!json || !location) return null;
    return {
      room: textForm(json.room),
      name: textForm(json.name),
      socketId: textForm(json.socket_id ?? json.socketId),
      location: UserGeoLocation.fromJson(location),
    };
  },

  toJson: ({ room, name, socketId, location }: ReceiveUsersLocations) => ({
    room,
    name,
    socket_id: socketId,
    location: UserGeoLocation.toJson(location),
  }),
};

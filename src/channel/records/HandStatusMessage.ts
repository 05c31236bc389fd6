/*
 * Reads a raised or lowered hand from an untyped payload and writes it back for the wire. Where
 * readObject gives null, so does fromJson; a missing text leaves just its own field null.
 */
import { readObject } from '../../host/readers.ts';
import { optionalText } from './payloadReaders.ts';
import type { SentName } from './SentName.ts';

/** A member raised or lowered a hand. */
export interface HandStatusMessage {
  readonly room: string | null;
  readonly name: SentName | null;
  readonly socketId: string | null;
  /**
   * Only a sent true counts: 'true' or 1 reads as a lowered hand.
   */
  readonly status: boolean;
}

export const HandStatusMessage = {
  fromJson(payload: unknown): HandStatusMessage | null {
    const json = readObject(payload);
    return (
      json && {
        room: optionalText(json.room),
        name: optionalText(json.name),
        socketId: optionalText(json.socket_id ?? json.socketId),
        status: json.status === true,
      }
    );
  },

  toJson: ({ room, name, socketId, status }: HandStatusMessage) => ({
    room,
    name,
    socket_id: socketId,
    status,
  }),
};

/*
 * Ties the id of a voice to the connection that it comes from, and reads as null whatever wasn't
 * sent.
 */
import { readObject } from '../../host/readers.ts';
import { optionalText } from './payloadReaders.ts';
import type { SentName } from './SentName.ts';

/** A voice that can be heard on the channel, and whose it is. */
export interface RoomProducer {
  readonly socketId: string | null;
  readonly producerId: string | null;
  readonly name: SentName | null;
}

export const RoomProducer = {
  fromJson(payload: unknown): RoomProducer | null {
    const json = readObject(payload);
    return (
      json && {
        socketId: optionalText(json.socket_id ?? json.socketId),
        producerId: optionalText(json.producer ?? json.producerId),
        name: optionalText(json.name),
      }
    );
  },

  // The id goes out as producer, the spelling that fromJson tries first. A null name is written as
  // null, not left out.
  toJson: ({ socketId, name, producerId }: RoomProducer) => ({
    socket_id: socketId,
    name,
    producer: producerId,
  }),
};

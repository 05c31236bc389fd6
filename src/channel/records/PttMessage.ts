/*
 * Reads and writes a channel text; PrivatePttMessage builds on both the type and toJson. Each
 * field is cut at longestText, 10,000 characters, and an empty message stays apart from one that
 * wasn't sent, which is null.
 */
import { readObject } from '../../host/readers.ts';
import { optionalText } from './payloadReaders.ts';
import type { SentName } from './SentName.ts';

/** A text to everybody on the channel. */
export interface PttMessage {
  readonly room: string | null;
  readonly name: SentName | null;
  readonly socketId: string | null;
  readonly message: string | null;
}

export const PttMessage = {
  fromJson(payload: unknown): PttMessage | null {
    const json = readObject(payload);
    return (
      json && {
        room: optionalText(json.room),
        name: optionalText(json.name),
        socketId: optionalText(json.socket_id ?? json.socketId),
        message: optionalText(json.message),
      }
    );
  },

  toJson: ({ room, name, socketId, message }: PttMessage) => ({ room, name, socket_id: socketId, message }),
};

/*
 * Reads and writes who whispers to whom, and over which stream. Each field is a text and is empty
 * where nothing was sent, so whoever uses it has to check for an empty text, not for null.
 */
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import type { SentName } from './SentName.ts';

/** A member speaks to one other member alone. */
export interface WhisperModel {
  readonly room: string;
  readonly name: SentName;
  readonly socketId: string;
  /** The addressee's socket id. */
  readonly target: string;
  /** The stream with the whisperer's voice. */
  readonly producerId: string;
}

export const WhisperModel = {
  fromJson(payload: unknown): WhisperModel | null {
    const json = readObject(payload);
    return (
      json && {
        room: textForm(json.room),
        name: textForm(json.name),
        socketId: textForm(json.socket_id ?? json.socketId),
        target: textForm(json.target),
        producerId: textForm(json.producer_id ?? json.producerId),
      }
    );
  },

  // The stream's id goes out as producer_id here, whereas RoomProducer writes producer.
  toJson: ({ room, name, socketId, target, producerId }: WhisperModel) => ({
    room,
    name,
    socket_id: socketId,
    target,
    producer_id: producerId,
  }),
};

/*
 * Extends the text to everybody by one addressee. Writing builds on PttMessage.toJson, so a field
 * added there goes out here too, while fromJson lists its fields itself and needs the same
 * addition by hand.
 */
import { readObject } from '../../host/readers.ts';
import { PttMessage } from './PttMessage.ts';
import { optionalText } from './payloadReaders.ts';

/** A text to one member of the channel. */
export interface PrivatePttMessage extends PttMessage {
  /** The addressee's socket id. */
  readonly receiver: string | null;
}

export const PrivatePttMessage = {
  fromJson(payload: unknown): PrivatePttMessage | null {
    const json = readObject(payload);
    return (
      json && {
        room: optionalText(json.room),
        name: optionalText(json.name),
        socketId: optionalText(json.socket_id),
        message: optionalText(json.message),
        receiver: optionalText(json.receiver),
      }
    );
  },

  toJson: (message: PrivatePttMessage) => ({ ...PttMessage.toJson(message), receiver: message.receiver }),
};

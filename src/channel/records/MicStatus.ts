/*
 * Turns a payload about a muted member into a record and back, writing socket_id whichever of the
 * two spellings came in.
 */
import { readObject } from '../../host/readers.ts';
import { optionalText } from './payloadReaders.ts';

/** A member muted themselves, or no longer is. */
export interface MicStatus {
  readonly room: string | null;
  readonly socketId: string | null;
  readonly status: boolean;
}

/**
 * WhisperStatusModel is this same object, so a change here also changes how whisper status is read
 * and written.
 */
export const MicStatus = {
  fromJson(payload: unknown): MicStatus | null {
    const json = readObject(payload);
    return (
      json && {
        room: optionalText(json.room),
        socketId: optionalText(json.socket_id ?? json.socketId),
        status: json.status === true,
      }
    );
  },

  toJson: ({ room, socketId, status }: MicStatus) => ({ room, socket_id: socketId, status }),
};

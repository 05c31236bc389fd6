/*
 * Builds a member from a payload whose keys may come in several spellings. Most fields take the
 * first spelling that isn't null or undefined, even if it is empty, while the picture and the user
 * id go through a list of keys until one gives a usable value. Writing is narrower than reading:
 * toJson keeps only connection, name, user id and picture.
 */
import { readObject } from '../../host/readers.ts';
import { optionalString, textForm } from '../../network/contractReaders.ts';
import { optionalText } from './payloadReaders.ts';
import type { SentName } from './SentName.ts';
import { userIdIn } from './userIdIn.ts';

/** Somebody who is on the channel. */
export interface Participant {
  readonly socketId: string | null;
  readonly name: SentName | null;
  readonly avatarUrl: string | null;
  readonly userId: number | null;
  readonly handRaised: boolean;
  /** Hears nothing of the channel now. */
  readonly audioMuted: boolean;
  /** Takes no whispers. */
  readonly whisperClosed: boolean;
  /** How good their connection is, and over what it runs; empty when not told. */
  readonly linkQuality: string;
  readonly linkProtocol: string;
}

/**
 * The order decides which id wins. With account_id 'kim' and userId '3', userIdIn finds no digits
 * in 'kim' and gives null, so the search goes on and ends at 3.
 */
const userIdKeys = ['account_id', 'accountId', 'user_id', 'userId'];
const pictureKeys = [
  'avatar_url',
  'avatarUrl',
  'avatar',
  'profile_image',
  'profileImage',
  'profile_photo',
  'profilePhoto',
  'photo_url',
  'photoUrl',
  'image',
];

export const Participant = {
  fromJson(payload: unknown): Participant | null {
    const json = readObject(payload);
    return (
      json && {
        socketId: optionalText(json.socket_id ?? json.socketId),
        name: optionalText(json.name),
        avatarUrl: first(pictureKeys, (key) => optionalString(json, key)),
        userId: first(userIdKeys, (key) => userIdIn(json[key])),
        handRaised: (json.hand_raised ?? json.handRaised) === true,
        audioMuted: (json.audio_muted ?? json.audioMuted) === true,
        whisperClosed: (json.whisper_closed ?? json.whisperClosed) === true,
        linkQuality: textForm(json.link_quality ?? json.linkQuality),
        linkProtocol: textForm(json.link_protocol ?? json.linkProtocol),
      }
    );
  },

  // A null id or picture leaves its key out, since spreading false adds nothing. A member read
  // back from this has its flags false and its link texts empty.
  toJson: ({ socketId, name, userId, avatarUrl }: Participant) => ({
    socket_id: socketId,
    name,
    ...(userId !== null && { user_id: userId }),
    ...(avatarUrl !== null && { avatar_url: avatarUrl }),
  }),
};

/**
 * Only null moves the search on, so a reader has to give null for what is of no use: an empty text
 * or 0 would end it.
 */
function first<T>(keys: readonly string[], read: (key: string) => T | null): T | null {
  for (const key of keys) {
    const value = read(key);
    if (value !== null) return value;
  }
  return null;
}

/*
 * Turns one member of a group call from the server's JSON into a record and back.
 */
import { intAt, personName } from '../../messages/fields.ts';
import type { JsonObject } from '../../network/contractReaders.ts';

/**
 * Both the type and the check in `fromJson` come from this list. A word that is not on it is read
 * as "left", so it counts neither as joined nor as ringing.
 */
const states = ['joined', 'ringing', 'declined', 'missed', 'left'] as const;

export type CallParticipantState = (typeof states)[number];

/** One member of a group call. */
export interface CallParticipant {
  readonly userId: number;
  readonly name: string;
  readonly hasAvatar: boolean;
  readonly state: CallParticipantState;
  /** They started the call. */
  readonly isHost: boolean;
  readonly isSelf: boolean;
}

export const CallParticipant = {
  fromJson(json: JsonObject): CallParticipant {
    const userId = intAt(json, 'user_id') ?? 0;
    return {
      userId,
      name: personName(json.name, userId),
      hasAvatar: json.has_avatar === true,
      state: states.find((state) => state === json.state) ?? 'left',
      isHost: json.is_host === true,
      isSelf: json.is_self === true,
    };
  },

  // Uses the field names that `fromJson` reads, so a member written down can be read again.
  toJson: ({ userId, name, hasAvatar, state, isHost, isSelf }: CallParticipant) => ({
    user_id: userId,
    name,
    has_avatar: hasAvatar,
    state,
    is_host: isHost,
    is_self: isSelf,
  }),
};

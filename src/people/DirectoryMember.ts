import type { SentName } from '../channel/records/SentName.ts';
import { readBool, readInt, readList } from '../host/readers.ts';
import { intAt, orNull, personName } from '../messages/fields.ts';
import { type JsonObject, textForm, unreadable } from '../network/contractReaders.ts';

/** One person as the directory lists them. */
export interface DirectoryMember {
  readonly id: number;
  readonly name: string;
  readonly sentName: SentName;
  readonly handle: string;
  readonly role: string;
  readonly online: boolean;
  /** Null where the server tells nothing of it. */
  readonly hasAvatar: boolean | null;
  /** The signed-in person's own entry. */
  readonly self: boolean;
  /** When their picture changed last, in seconds. */
  readonly avatarVersion: number;
  readonly speakingRank: number;
  readonly team: string | null;
  readonly rank: number | null;
  readonly teamRank: number | null;
  readonly lastSeen: string | null;
  /** Null where the server tells nothing of it. */
  readonly acceptsWhisper: boolean | null;
  readonly acceptsCallsOnChannel: boolean | null;
}

/** An entry that cannot be read is skipped. */
export function readDirectoryMembers(value: unknown): DirectoryMember[] {
  return readList(value).flatMap((one) => orNull(one, memberFrom) ?? []);
}

function memberFrom(json: JsonObject): DirectoryMember {
  const rank = (value: unknown) => (typeof value === 'number' ? readInt(Math.trunc(value)) : null);
  return {
    id: intAt(json, 'id') ?? unreadable('id is required.'),
    name: personName(json.name),
    sentName: textForm(json.name),
    handle: textForm(json.handle),
    role: textForm(json.role ?? 'member'),
    online: json.online === true,
    hasAvatar: readBool(json.has_avatar),
    self: json.self === true,
    avatarVersion: intAt(json, 'avatar_version') ?? 0,
    speakingRank: intAt(json, 'speaking_rank') ?? 0,
    team: textForm(json.team) || null,
    rank: rank(json.rank),
    teamRank: rank(json.team_rank),
    lastSeen: textForm(json.last_seen) || null,
    acceptsWhisper: readBool(json.accepts_whisper),
    acceptsCallsOnChannel: readBool(json.accepts_calls_on_channel),
  };
}

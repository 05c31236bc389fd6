import { personName } from '../messages/fields.ts';
import { type JsonObject, optionalInt, textForm } from '../network/contractReaders.ts';
import { readEach } from './requests/askTheChat.ts';

/** The members of a conversation. */
export interface ChatGroup {
  readonly chatName: string;
  readonly members: readonly ChatGroupMember[];
}

export interface ChatGroupMember {
  /**
   * 0 when the server gives no readable id.
   */
  readonly personId: number;
  readonly personName: string;
  readonly personHandle: string;
  readonly teamName: string;
  readonly online: boolean;
  readonly hasPicture: boolean;
  readonly pictureVersion: number;
  readonly runsThisChat: boolean;
}

export function readChatGroup(json: JsonObject): ChatGroup {
  return {
    chatName: textForm(json.name),
    members: readEach(json.members, readMember),
  };
}

/**
 * `team` wins over `team_name` unless it is null or absent. The flags need a literal true: 1 or
 * "true" reads as false.
 */
function readMember(json: JsonObject): ChatGroupMember {
  const personId = optionalInt(json, 'id') ?? 0;
  return {
    personId,
    personName: personName(json.name, personId),
    personHandle: textForm(json.handle),
    teamName: textForm(json.team ?? json.team_name),
    online: json.online === true,
    hasPicture: json.has_avatar === true,
    pictureVersion: optionalInt(json, 'avatar_version') ?? 0,
    runsThisChat: json.runs_this === true,
  };
}

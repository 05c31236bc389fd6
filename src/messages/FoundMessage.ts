import { readObject } from '../host/readers.ts';
import { parseInteger, textForm } from '../network/contractReaders.ts';
import { type ChatMessage, readChatMessage } from './ChatMessage.ts';
import type { ChatScope } from './ChatScope.ts';
import { isSystemPeer } from './isSystemPeer.ts';

/** One hit of the search across all conversations. */
export interface FoundMessage {
  readonly message: ChatMessage;
  readonly foundIn: FoundIn;
}

export interface FoundIn {
  readonly hitScope: ChatScope;
  readonly placeTitle: string;
  readonly peerUserId: number;
  readonly chatGroupId: number;
  /** Empty where the server doesn't say. Two channels may have one title. */
  readonly channelId: string;
  readonly peerWord: string;
}

/** A hit is a message with one more key. Null when the message cannot be read. */
export function readFoundMessage(value: unknown): FoundMessage | null {
  const message = readChatMessage(value);
  return message && { message, foundIn: readFoundIn(readObject(value)?.found_in) };
}

export function isInSystemThread({ hitScope, peerWord }: FoundIn): boolean {
  return hitScope === 'private' && isSystemPeer(peerWord);
}

const scopes: readonly ChatScope[] = ['private', 'team', 'channel', 'group'];

function readFoundIn(value: unknown): FoundIn {
  const json = readObject(value) ?? {};
  return {
    hitScope: scopes.find((scope) => scope === json.scope) ?? 'branch',
    placeTitle: textForm(json.title),
    peerUserId: parseInteger(textForm(json.recipient_user_id)) ?? 0,
    chatGroupId: parseInteger(textForm(json.group_id)) ?? 0,
    channelId: textForm(json.channel_id).trim(),
    peerWord: textForm(json.peer),
  };
}

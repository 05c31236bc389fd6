import { readList } from '../host/readers.ts';
import { chatMessagePreview } from '../messages/chatMessagePreview.ts';
import type { MessageKind } from '../messages/contentOf.ts';
import { intAt, orNull, personName, timeAt } from '../messages/fields.ts';
import { isSystemPeer } from '../messages/isSystemPeer.ts';
import { kindNamed } from '../messages/messageKinds.ts';
import { nameTheServerSent } from '../messages/whoSentIt.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';

/** One row in the list of private conversations. The thread of system messages is a row like the others. */
export interface PrivateConversation {
  readonly userId: number;
  /** "system" for the thread of system messages. */
  readonly peer: string;
  readonly displayName: string;
  readonly handle: string;
  readonly hasAvatar: boolean;
  readonly lastMessageId: number;
  readonly lastMessageKind: MessageKind;
  readonly lastMessage: string;
  readonly lastMessageAt: Date | null;
  readonly lastMessageFromMe: boolean;
  readonly lastMessageRead: boolean;
  readonly lastMessageSystemName: string | null;
  readonly unread: number;
  readonly online: boolean;
  readonly lastSeen: string | null;
  readonly pinned: boolean;
}

type Rows = readonly PrivateConversation[];

/** The rows of an answer, system rows first. One that cannot be read is skipped. */
export function readPrivateConversations(value: unknown): PrivateConversation[] {
  return readList(value)
    .flatMap((one) => orNull(one, rowFrom) ?? [])
    .sort(systemFirst);
}

export function fromSystem(row: PrivateConversation): boolean {
  return row.peer === 'system';
}

/** Where the thread of system messages is wanted, it has its row before anything was written in it. */
export function withTheSystemThread(rows: Rows, wanted: boolean): Rows {
  return wanted && !rows.some(fromSystem) ? [emptySystemRow, ...rows] : rows;
}

/** How many unread messages wait in the conversation with a colleague or with the system. */
export function waitingIn(rows: Rows, peer: number | 'system'): number {
  return rows.find((row) => peerOf(row) === peer)?.unread ?? 0;
}

export function withoutIn(rows: Rows, deleted: PrivateConversation): Rows {
  return rows.filter((row) => peerOf(row) !== peerOf(deleted));
}

export function pinnedIn(rows: Rows, changed: PrivateConversation, pinned: boolean): Rows {
  const timeOf = (row: PrivateConversation) => row.lastMessageAt?.getTime() ?? 0;
  return rows
    .map((row) => (peerOf(row) === peerOf(changed) ? { ...row, pinned } : row))
    .sort((a, b) => systemFirst(a, b) || Number(b.pinned) - Number(a.pinned) || timeOf(b) - timeOf(a));
}

/** The peer as a `ConversationId` names it. */
export function peerOf(row: PrivateConversation): number | 'system' {
  return fromSystem(row) ? 'system' : row.userId;
}

function systemFirst(one: PrivateConversation, other: PrivateConversation): number {
  return Number(fromSystem(other)) - Number(fromSystem(one));
}

const emptySystemRow = rowFrom({ peer: 'system', display_name: 'System messages', pinned: true });

function rowFrom(json: JsonObject): PrivateConversation {
  const peer = textForm(json.peer);
  const isSystem = isSystemPeer(peer);
  return {
    userId: intAt(json, 'user_id') ?? 0,
    peer: isSystem ? 'system' : peer,
    displayName: (isSystem && nameTheServerSent(json.system_name)) || personName(json.display_name),
    handle: textForm(json.handle),
    hasAvatar: json.has_avatar === true,
    lastMessageId: intAt(json, 'last_message_id') ?? 0,
    lastMessageKind:
      json.last_message_has_image === true ? 'image' : kindNamed(textForm(json.last_message_kind)),
    lastMessage: chatMessagePreview(textForm(json.last_message)),
    lastMessageAt: timeAt(json, 'last_message_at'),
    lastMessageFromMe: json.last_message_from_me === true,
    lastMessageRead: json.last_message_read === true,
    lastMessageSystemName: isSystem ? nameTheServerSent(json.last_message_system_name) : null,
    unread: intAt(json, 'unread') ?? 0,
    online: json.online === true,
    lastSeen: textForm(json.last_seen) || null,
    pinned: json.pinned === true,
  };
}

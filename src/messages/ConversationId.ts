import { readInt, readObject, readText } from '../host/readers.ts';

/**
 * Names one conversation of an account. It is fixed when the conversation opens, the channel too: what is written
 * there must not end up on the channel that the person has joined meanwhile.
 */
export type ConversationId =
  | { readonly scope: 'channel'; readonly channelId: string }
  | { readonly scope: 'private'; readonly peer: number | 'system' }
  /** The server gives them no id. Their name, where it gives one, tells what was written for one from the next one's. */
  | { readonly scope: 'team' | 'branch'; readonly name?: string }
  | { readonly scope: 'group'; readonly groupId: number };

/** Reads one back that was stored as JSON. */
export function readConversationId(stored: unknown): ConversationId | null {
  const { scope, ...json } = readObject(stored) ?? {};
  const channelId = readText(json.channelId);
  const peer = json.peer === 'system' ? 'system' : readInt(json.peer);
  const groupId = readInt(json.groupId);
  if (scope === 'channel' && typeof channelId === 'string') return { scope, channelId };
  if (scope === 'private' && peer) return { scope, peer };
  if (scope === 'group' && groupId) return { scope, groupId };
  if (scope !== 'team' && scope !== 'branch') return null;
  const name = readText(json.name);
  return name ? { scope, name } : { scope };
}

/** The conversation in which the system writes, and nobody can reply. */
export function isSystemThread(conversation: ConversationId): boolean {
  return conversation.scope === 'private' && conversation.peer === 'system';
}

/** What the server tells the conversations of one scope apart by. */
export function keyIdOf(conversation: ConversationId): string {
  switch (conversation.scope) {
    case 'channel':
      return conversation.channelId;
    case 'private':
      return conversation.peer === 'system' ? '0' : String(conversation.peer);
    case 'group':
      return String(conversation.groupId);
    case 'team':
    case 'branch':
      return '0';
  }
}

/** The same text for the same conversation: what drafts, uploads and stored messages go by. */
export function keyOf(conversation: ConversationId): string {
  const name = 'name' in conversation && conversation.name;
  return addressKeyOf(conversation) + (name ? `:${name}` : '');
}

/** The same text for what a request would name in the same way: for the team that somebody was on, and their next. */
export function addressKeyOf(conversation: ConversationId): string {
  return `${conversation.scope}:${keyIdOf(conversation)}`;
}

import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readObject } from '../../host/readers.ts';
import { type ChatScope, chatScopes } from '../../messages/ChatScope.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import { readFromChat } from './askTheChat.ts';
import { oneSystemThread } from './scopeParams.ts';

/** A scope that is missing has none. */
export type UnreadByScope = Readonly<Partial<Record<ChatScope, number>>>;

/** Null is no news, which is not the same as nothing unread. */
export interface UnreadCounts {
  readonly byScope: UnreadByScope | null;
  readonly byGroup: ReadonlyMap<number, number> | null;
}

export function unreadCounts(visit: AccountVisit, channelId: string) {
  const body = { active_channel_id: channelId || undefined, ...oneSystemThread };
  return readFromChat<UnreadCounts>(visit, 'unread', { body }, (data) => {
    const groups = readObject(data.groups);
    return { byScope: byScope(readObject(data.unread) ?? {}), byGroup: groups && byGroup(groups) };
  });
}

/** `channelId`: the channel that they were asked for, if any. Where the server doesn't say, something waits. */
export function nothingWaitsIn(
  conversation: ConversationId,
  { byScope, byGroup }: UnreadCounts,
  channelId: string,
): boolean {
  const { scope } = conversation;
  // Some servers count the groups only together.
  if (scope === 'group' && byGroup) return !byGroup.get(conversation.groupId);
  if (scope === 'channel' && (!channelId || conversation.channelId !== channelId)) return false;
  return byScope !== null && !byScope[scope];
}

function byScope(unread: JsonObject): UnreadByScope | null {
  const named = chatScopes.filter((scope) => (unread[scope] ?? null) !== null);
  return named.length > 0 ? Object.fromEntries(named.map((scope) => [scope, count(unread[scope])])) : null;
}

function byGroup(groups: JsonObject): Map<number, number> {
  const entries = Object.entries(groups).map(([id, unread]) => [count(id), count(unread)] as const);
  return new Map(entries.filter(([id]) => id > 0));
}

const count = (value: unknown) => Math.max(0, parseInteger(textForm(value)) ?? 0);

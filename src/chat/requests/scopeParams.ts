import type { ConversationId } from '../../messages/ConversationId.ts';
import type { JsonObject } from '../../network/contractReaders.ts';

export type Peer = Extract<ConversationId, { scope: 'private' }>['peer'];

/** Asks the server to treat everything that the system writes as one conversation. */
export const oneSystemThread = { one_system_thread: 1 } as const;

/** The keys that name a conversation in a request. */
export function scopeParams(conversation: ConversationId): JsonObject {
  const { scope } = conversation;
  switch (scope) {
    case 'channel':
      return { scope, channel_id: conversation.channelId };
    case 'private':
      return { scope, ...peerParams(conversation.peer) };
    case 'group':
      return { scope, group_id: conversation.groupId };
    case 'team':
    case 'branch':
      return { scope };
  }
}

export function peerParams(peer: Peer): JsonObject {
  return peer === 'system' ? { peer, ...oneSystemThread } : { recipient_user_id: peer };
}

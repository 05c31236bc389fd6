import type { ConversationId } from '../../messages/ConversationId.ts';
import type { GroupChatCard } from './GroupChatCard.ts';

/** A conversation that the chat tab has opened, beside its list or as a page of its own. */
export type OpenChat = { readonly openAt: number; readonly waitingCount: number } & (
  | { readonly kind: 'private'; readonly peer: number | 'system'; readonly name: string }
  | { readonly kind: 'card'; readonly card: GroupChatCard }
);

export const conversationOf = (chat: OpenChat): ConversationId =>
  chat.kind === 'card' ? chat.card.conversation : { scope: 'private', peer: chat.peer };

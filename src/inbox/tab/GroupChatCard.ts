import type { ConversationId } from '../../messages/ConversationId.ts';

/** A conversation of many, as the chat tab offers it: the channel's, a group's, the team's or the branch's. */
export interface GroupChatCard {
  readonly conversation: Exclude<ConversationId, { scope: 'private' }>;
  readonly title: string;
  readonly subtitle: string;
  readonly mayRead: boolean;
  readonly mayWrite: boolean;
  /** Words for `chatSymbolFor` and `chatColourFor`. */
  readonly symbol?: string | undefined;
  readonly colour?: string | undefined;
  readonly live?: boolean;
}

export const GroupChatCard = {
  isClosed: (card: GroupChatCard): boolean => !card.mayRead && !card.mayWrite,

  groupIdOf: ({ conversation }: GroupChatCard): number | null =>
    conversation.scope === 'group' ? conversation.groupId : null,

  /** Without a group's id, the first card of the scope. */
  find: (cards: readonly GroupChatCard[], scope: ConversationId['scope'], groupId: number | null) =>
    cards.find(
      (card) =>
        card.conversation.scope === scope &&
        (scope !== 'group' || groupId === null || GroupChatCard.groupIdOf(card) === groupId),
    ),
};

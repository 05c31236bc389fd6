import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { rightToRead } from '../../chat/rightToRead.ts';
import { addressKeyOf, type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { GroupChatCard } from './GroupChatCard.ts';

/** A conversation that the chat tab has opened, beside its list or as a page of its own. */
export type OpenChat = { readonly openAt: number } & (
  | {
      readonly kind: 'private';
      readonly peer: number | 'system';
      readonly name: string;
      readonly waitingCount: number;
    }
  | {
      readonly kind: 'card';
      readonly card: GroupChatCard;
      /** Of its page, which was open before the server had named the conversation. */
      readonly key?: string;
    }
);

export const conversationOf = (chat: OpenChat): ConversationId =>
  chat.kind === 'card' ? chat.card.conversation : { scope: 'private', peer: chat.peer };

/** What a page is drawn anew for. */
export const pageKeyOf = (chat: OpenChat): string =>
  (chat.kind === 'card' && chat.key) || keyOf(conversationOf(chat));

/** A conversation of many goes with its card: on to the next channel, and away when it is not the person's any more. */
export function asItIsNow(chat: OpenChat, cards: readonly GroupChatCard[]): OpenChat | null {
  if (chat.kind === 'private') return chat;
  const { conversation, live } = chat.card;
  const { scope } = conversation;
  const rights = AppPermissions.of(prefs());
  if (!rights.allows(rightToRead[scope])) return null;
  // Where a search or a notification has led: that page stays with the channel on which the words were said.
  if (scope === 'channel' && !live) {
    const mayWrite = rights.chatChannelSend;
    return mayWrite === chat.card.mayWrite ? chat : { ...chat, card: { ...chat.card, mayWrite } };
  }
  const card = GroupChatCard.find(cards, scope, GroupChatCard.groupIdOf(chat.card));
  if (!card || card === chat.card) return card ? chat : null;
  if (keyOf(card.conversation) === keyOf(conversation)) return { ...chat, card };
  const isNamedNow = keyOf(conversation) === addressKeyOf(card.conversation);
  return isNamedNow ? { ...chat, card, key: keyOf(conversation) } : { kind: 'card', card, openAt: 0 };
}

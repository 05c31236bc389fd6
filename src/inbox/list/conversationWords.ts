import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { cardInWords } from '../../messages/cardInWords.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

export const conversationTitle = (row: PrivateConversation): string =>
  fromSystem(row) ? t('chat.systemMessages') : row.displayName;

export function lastMessagePreview({ lastMessage, lastMessageHasImage }: PrivateConversation): string {
  return cardInWords(lastMessage) ?? (lastMessageHasImage && !lastMessage ? 'Photo' : lastMessage);
}

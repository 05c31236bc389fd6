import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { locationSummary, parseLocationMessage } from '../../messages/ChatLocationMessage.ts';
import { chatMessagePreview } from '../../messages/chatMessagePreview.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

export const conversationTitle = (row: PrivateConversation): string =>
  fromSystem(row) ? t('chat.systemMessages') : row.displayName;

export function lastMessagePreview({ lastMessage, lastMessageHasImage }: PrivateConversation): string {
  const place = parseLocationMessage(lastMessage);
  if (place) return locationSummary(place);
  return lastMessageHasImage && !lastMessage ? 'Photo' : chatMessagePreview(lastMessage);
}

/*
 * Gives the title and the preview line of a private conversation.
 */
import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { inOneLine } from '../../messages/inOneLine.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/**
 * Reads the directory as it is now and does not follow it. A component that shows the title has to
 * subscribe to `DirectoryNames` changes itself.
 */
export const conversationTitle = (row: PrivateConversation): string =>
  fromSystem(row) ? t('chat.systemMessages') : DirectoryNames.instance.withRole(row.userId, row.displayName);

export const lastMessagePreview = (row: PrivateConversation): string =>
  inOneLine(row.lastMessage, row.lastMessageKind);

/*
 * Decides which actions a message's menu offers, from its rights, its content and whether it is on
 * the server. Each action has one condition in a table, and a last filter cuts the list down for
 * messages that the server does not have.
 */
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { contentOf } from '../../../messages/contentOf.ts';
import { isOnTheServer } from '../../../messages/isOnTheServer.ts';
import { isVideo } from '../../../messages/mediaOf.ts';
import { hasFileToHandOver } from '../fileToHandOver.ts';
import type { MessageAction } from '../MessageAction.ts';

export type OfferedAction = Exclude<MessageAction, 'quote' | 'choose'>;

/** The rows of a message's menu, in their order. */
export function offeredActions(
  message: ChatMessage,
  { canShowInChat = false, mayReadAloud = false } = {},
): OfferedAction[] {
  const { rights, media, pinned } = message;
  const hasWords = message.body.trim() !== '';
  const { kind } = contentOf(message);
  const isSpentPhoto = kind === 'expired';
  // Only an explicit false forbids it: a message without media passes, so plain text can still be
  // shared.
  const mayLeaveTheApp = rights.save && !isSpentPhoto && media?.allowSave !== false;
  const rows: [OfferedAction, boolean][] = [
    ['showInChat', canShowInChat],
    ['reply', rights.reply],
    ['copy', rights.copy && hasWords],
    ['forward', rights.forward],
    [pinned ? 'unpin' : 'pin', rights.pin && !isSpentPhoto],
    ['edit', rights.edit && kind === 'text'],
    ['speak', mayReadAloud && hasWords && kind === 'text'],
    ['save', mayLeaveTheApp && media !== null && (message.hasImage || isVideo(message))],
    ['share', mayLeaveTheApp && (hasWords || hasFileToHandOver(message))],
    ['whoReacted', message.reactions.length > 0],
    ['info', rights.info],
    ['delete', rights.deleteForMe || rights.delete],
  ];
  const offered = rows.filter(([, isOffered]) => isOffered).map(([action]) => action);
  // Copying and sharing are the two that stay for a message not on the server, and only if their
  // own conditions held.
  return isOnTheServer(message)
    ? offered
    : offered.filter((action) => action === 'copy' || action === 'share');
}

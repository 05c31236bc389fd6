/*
 * Fetches the conversation rows and the unread counts side by side, and returns a function that
 * answers from that one snapshot without asking again.
 */
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { valueOrNull } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { waitingIn } from './PrivateConversation.ts';
import { nothingWaitsIn } from './requests/unreadCounts.ts';

/** Asks the server in which conversations nothing waits to be read. Where it doesn't say, something does. */
export async function whatWasRead(visit: AccountVisit): Promise<(conversation: ConversationId) => boolean> {
  const chat = new CustomerChatService(visit);
  const channelId = joinedChannelId(prefs());
  const [rows, counts] = await Promise.all([
    chat.conversations().then(valueOrNull),
    chat.unreadCounts(channelId).then(valueOrNull),
  ]);
  // A private conversation is looked up in the rows, and in the counts if the rows could not be
  // had. Without counts the answer is false, so nothing is taken for read by mistake.
  return (conversation) =>
    conversation.scope === 'private' && rows
      ? waitingIn(rows, conversation.peer) === 0
      : counts !== null && nothingWaitsIn(conversation, counts, channelId);
}

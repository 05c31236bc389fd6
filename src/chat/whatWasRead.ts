import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { activeChannel } from '../channel/activeChannel.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { valueOrNull } from './ChatResult.ts';
import { CustomerChatService } from './CustomerChatService.ts';
import { waitingIn } from './PrivateConversation.ts';

/** Asks the server in which conversations nothing waits to be read. Where it doesn't say, something does. */
export async function whatWasRead(visit: AccountVisit): Promise<(conversation: ConversationId) => boolean> {
  const chat = new CustomerChatService(visit);
  const channelId = activeChannel(prefs());
  const [rows, counts] = await Promise.all([
    chat.conversations().then(valueOrNull),
    chat.unreadCounts(channelId).then(valueOrNull),
  ]);
  return (conversation) => {
    const { scope } = conversation;
    if (scope === 'private') return rows !== null && waitingIn(rows, conversation.peer) === 0;
    if (scope === 'group') return counts?.byGroup != null && !counts.byGroup.get(conversation.groupId);
    if (scope === 'channel' && conversation.channelId !== channelId) return false;
    return counts?.byScope != null && !counts.byScope[scope];
  };
}

import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ChatCache } from '../chat/ChatCache.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { SaidOnce } from './SaidOnce.ts';

/** Whether nobody needs to be told of a message any more. `conversation` is null where there is no message. */
export function isKnownOrTakenBack(conversation: ConversationId | null, messageId: number): boolean {
  if (!conversation) return false;
  return (
    new SaidOnce(prefs()).knows(conversation, messageId) ||
    ChatCache.of(AccountVisit.current.value).knowsTakenBack(messageId)
  );
}

import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { type ConversationId, keyIdOf } from '../messages/ConversationId.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';

/** For each conversation, the newest message's id when its latest ones were last on screen. It only rises. */
export const ChatOpenedUpTo = {
  /** 0 when there is no mark. */
  read: (visit: AccountVisit, conversation: ConversationId): number =>
    prefs().getIntValue(keyFor(visit, conversation)),

  async write(visit: AccountVisit, conversation: ConversationId, messageId: number): Promise<void> {
    if (visit.isOver || messageId <= ChatOpenedUpTo.read(visit, conversation)) return;
    await prefs().setIntValue(keyFor(visit, conversation), messageId);
  },
};

function keyFor({ scopeId }: AccountVisit, conversation: ConversationId): PlainKey {
  const key: PlainKey = `chat_opened_up_to_${conversation.scope}_${keyIdOf(conversation)}`;
  return CustomerAccountScope.scopedKey(key, scopeId);
}

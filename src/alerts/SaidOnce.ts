import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { type ConversationId, keyIdOf } from '../messages/ConversationId.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';

const toldAloneKey = 'said_once_system_messages';
const mostToldAlone = 300;
/** Of an alert that names none. An unseen page of an earlier version goes by its mark alone. */
const someChannel: ConversationId = { scope: 'channel', channelId: '' };

/**
 * Which chat messages the account in force knows of: because they were read, or from a toast or a notification, be it of
 * a page in the background.
 */
export class SaidOnce {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  knows(conversation: ConversationId, messageId: number): boolean {
    if (messageId < 1) return false;
    return messageId <= this.knownUpTo(conversation) || this.toldAlone.includes(String(messageId));
  }

  /** With all that came before it in its conversation, as for who reads. Counts at once, and never fails. */
  async upTo(conversation: ConversationId, messageId: number): Promise<void> {
    if (messageId <= this.knownUpTo(conversation)) return;
    const marking = this.store.setIntValue(this.keyFor(conversation), messageId);
    if (conversation.scope === 'channel') await this.upTo(someChannel, messageId);
    await marking;
  }

  /** The message that an alert tells of, and no other: alerts come in any order, and a call for help overtakes them. */
  async mark(alert: AppAlert): Promise<void> {
    const { scope, messageId } = alert;
    if (!scope || messageId < 1 || this.isMarked(alert)) return;
    const ids = [...this.toldAlone, messageId].slice(-mostToldAlone);
    await this.store.setStringValue(this.own(toldAloneKey), ids.join(','));
  }

  isMarked(alert: AppAlert): boolean {
    const conversation = AppAlert.conversationOf(alert);
    return conversation !== null && this.knows(conversation, alert.messageId);
  }

  private knownUpTo(conversation: ConversationId): number {
    return this.store.getIntValue(this.keyFor(conversation));
  }

  private get toldAlone(): string[] {
    return (this.store.getStringValue(this.own(toldAloneKey)) ?? '').split(',').filter(Boolean);
  }

  private keyFor(conversation: ConversationId): PlainKey {
    const { scope } = conversation;
    const id = keyIdOf(conversation);
    return this.own(id === '' || id === '0' ? `said_once_${scope}` : `said_once_${scope}_${id}`);
  }

  private own(key: PlainKey): PlainKey {
    return CustomerAccountScope.scopedKey(key, CustomerAccountScope.databaseScopeId(this.store));
  }
}

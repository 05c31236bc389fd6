import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AppAlert } from '../messages/alerts/AppAlert.ts';
import type { ChatScope } from '../messages/ChatScope.ts';
import { quietly } from '../network/quietly.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';

const systemMessagesKey = 'said_once_system_messages';
const mostSystemMessages = 100;

/**
 * Which chat messages the account in force has been told of, by the app or by a page in the background.
 * `peer` is the colleague of a private conversation, and 0 everywhere else.
 */
export class SaidOnce {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** True when the caller may announce it; no other page then may. */
  claim(scope: ChatScope, messageId: number, peer = 0): boolean {
    if (this.already(scope, messageId, peer)) return false;
    void this.remember(scope, messageId, peer);
    return true;
  }

  /** Counts at once, and never fails. */
  async remember(scope: ChatScope, messageId: number, peer = 0): Promise<void> {
    if (messageId < 1 || this.already(scope, messageId, peer)) return;
    await quietly(() => {
      if (!isSystemThread(scope, peer)) return this.store.setIntValue(this.keyFor(scope, peer), messageId);
      const ids = [...this.systemMessages, messageId].slice(-mostSystemMessages);
      return this.store.setStringValue(this.own(systemMessagesKey), ids.join(','));
    });
  }

  /** The message that an alert tells of. */
  async mark(alert: AppAlert): Promise<void> {
    if (alert.scope) await this.remember(alert.scope, alert.messageId, peerOf(alert));
  }

  isMarked(alert: AppAlert): boolean {
    return alert.scope !== null && this.already(alert.scope, alert.messageId, peerOf(alert));
  }

  private already(scope: ChatScope, messageId: number, peer: number): boolean {
    if (messageId < 1) return false;
    if (isSystemThread(scope, peer)) return this.systemMessages.includes(String(messageId));
    return this.store.getIntValue(this.keyFor(scope, peer)) >= messageId;
  }

  private get systemMessages(): string[] {
    return (this.store.getStringValue(this.own(systemMessagesKey)) ?? '').split(',').filter(Boolean);
  }

  private keyFor(scope: ChatScope, peer: number): PlainKey {
    return this.own(peer === 0 ? `said_once_${scope}` : `said_once_${scope}_${peer}`);
  }

  private own(key: PlainKey): PlainKey {
    return CustomerAccountScope.scopedKey(key, CustomerAccountScope.databaseScopeId(this.store));
  }
}

const peerOf = ({ scope, actorUserId }: AppAlert) => (scope === 'private' ? (actorUserId ?? 0) : 0);

/** Several systems write there, and their messages come in any order: each is marked by itself. */
const isSystemThread = (scope: ChatScope, peer: number) => scope === 'private' && peer < 1;

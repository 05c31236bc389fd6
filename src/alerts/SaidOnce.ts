import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AppAlert } from '../messages/alerts/AppAlert.ts';
import type { ChatScope } from '../messages/ChatScope.ts';
import { type ConversationId, keyIdOf } from '../messages/ConversationId.ts';
import { quietly } from '../network/quietly.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';

const systemMessagesKey = 'said_once_system_messages';
const mostSystemMessages = 100;

/**
 * Which chat messages the account in force knows of: from a toast or a notification, be it of a page in the background,
 * or because they were read. `peer` is the colleague of a private conversation or the id of a group, and 0 elsewhere.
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
  async remember(scope: ChatScope, messages: number | readonly number[], peer = 0): Promise<void> {
    const news = [messages].flat().filter((id) => id >= 1 && !this.already(scope, id, peer));
    if (news.length === 0) return;
    await quietly(() => {
      if (!isSystemThread(scope, peer)) {
        return this.store.setIntValue(this.keyFor(scope, peer), Math.max(...news));
      }
      const ids = [...this.systemMessages, ...news].slice(-mostSystemMessages);
      return this.store.setStringValue(this.own(systemMessagesKey), ids.join(','));
    });
  }

  wasRead(conversation: ConversationId, messageIds: readonly number[]): Promise<void> {
    const { scope } = conversation;
    return this.remember(scope, messageIds, scope === 'channel' ? 0 : Number(keyIdOf(conversation)));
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

function peerOf({ scope, actorUserId, groupId }: AppAlert): number {
  if (scope === 'group') return groupId ?? 0;
  return scope === 'private' ? (actorUserId ?? 0) : 0;
}

/** Several systems write there, and their messages come in any order: each is marked by itself. */
const isSystemThread = (scope: ChatScope, peer: number) => scope === 'private' && peer < 1;

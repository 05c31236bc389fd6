import { Subject } from 'rxjs';
import { perVisit } from '../account/visit/perVisit.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { isGoingOn } from '../messages/EmergencyAlertMark.ts';
import { ScreenCache } from '../storage/ScreenCache.ts';

const mostConversations = 48;
const mostMessages = 80;
const keptFor = 6 * 3_600_000;

/** The latest messages of the conversations fetched lately, so that one that opens again shows them at once. */
export class ChatCache {
  static readonly of = perVisit(() => new ChatCache());

  /** As the server tells of it, also in conversations that nobody has opened. */
  readonly deletions = new Subject<number>();
  private readonly deleted = new Set<number>();
  private readonly kept = new ScreenCache<readonly ChatMessage[]>(mostConversations, keptFor);

  /** For the latest history only, oldest first: a window around an old message would pass for it later. */
  write(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    this.kept.write(keyOf(conversation), messages.slice(-mostMessages));
  }

  read(conversation: ConversationId): readonly ChatMessage[] | null {
    return this.kept.read(keyOf(conversation));
  }

  wasDeleted(messageId: number): void {
    this.deleted.add(messageId);
    this.deletions.next(messageId);
  }

  /** Deleted, or an emergency alert that no longer goes on. */
  knowsTakenBack(messageId: number): boolean {
    if (this.deleted.has(messageId)) return true;
    const messages = this.kept.values().flat();
    return messageId > 0 && messages.some((one) => one.id === messageId && isTakenBack(one));
  }
}

const isTakenBack = ({ deleted, emergencyAlert }: ChatMessage) =>
  deleted || (emergencyAlert !== null && !isGoingOn(emergencyAlert));

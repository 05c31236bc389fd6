import { perVisit } from '../account/visit/perVisit.ts';
import type { ChatMessage } from '../messages/ChatMessage.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { ScreenCache } from '../storage/ScreenCache.ts';

const mostConversations = 48;
const mostMessages = 80;
const keptFor = 6 * 3_600_000;

/** The latest messages of the conversations fetched lately, so that one that opens again shows them at once. */
export class ChatCache {
  static readonly of = perVisit(() => new ChatCache());

  private readonly kept = new ScreenCache<readonly ChatMessage[]>(mostConversations, keptFor);

  /** For the latest history only, oldest first: a window around an old message would pass for it later. */
  write(conversation: ConversationId, messages: readonly ChatMessage[]): void {
    this.kept.write(keyOf(conversation), messages.slice(-mostMessages));
  }

  read(conversation: ConversationId): readonly ChatMessage[] | null {
    return this.kept.read(keyOf(conversation));
  }

  knowsDeleted(messageId: number): boolean {
    const messages = this.kept.values().flat();
    return messageId > 0 && messages.some(({ id, deleted }) => id === messageId && deleted);
  }
}

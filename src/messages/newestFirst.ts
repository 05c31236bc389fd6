import type { ChatMessage } from './ChatMessage.ts';

/** The order of what was shared in a conversation. Messages without a time come last. */
export function newestFirst(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const timeOf = (message: ChatMessage) => message.at?.getTime() ?? 0;
  return messages.toSorted((one, other) => timeOf(other) - timeOf(one) || other.id - one.id);
}

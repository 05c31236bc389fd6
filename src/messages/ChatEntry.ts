import type { ChatMessage } from './ChatMessage.ts';

/** One row of a conversation: a message, or the pictures that were sent together. */
export interface ChatEntry {
  readonly messages: readonly [ChatMessage, ...ChatMessage[]];
}

/** The first words that came with any of the row's messages. */
export function captionOf({ messages }: ChatEntry): string {
  return messages.find(({ body }) => body.trim() !== '')?.body ?? '';
}

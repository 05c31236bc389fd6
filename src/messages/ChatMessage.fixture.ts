import { type ChatMessage, readChatMessage } from './ChatMessage.ts';

/** A colleague's plain text, but for what is given. */
export function aMessage(given: Partial<ChatMessage> = {}): ChatMessage {
  const plain = readChatMessage({
    id: 1,
    sender_id: 2,
    sender: 'Ben',
    body: 'Hello',
    at: '2026-03-05T09:07:00Z',
  });
  if (!plain) throw new Error('The plain message cannot be read.');
  return { ...plain, ...given };
}

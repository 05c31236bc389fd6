/*
 * Checks the words for a last message: its text if it has one, put on one line, and otherwise a
 * name for its kind.
 */
import { expect, it } from 'vitest';
import { readPrivateConversations } from '../../chat/PrivateConversation.ts';
import { lastMessagePreview } from './conversationWords.ts';

it.each([
  [{ last_message_kind: 'call' }, 'Call'],
  [{ last_message_kind: 'live_location' }, 'Live location'],
  [{ last_message_has_image: true }, 'Photo'],
  [{ last_message_kind: 'video', last_message: 'The ridge' }, 'The ridge'],
  [{ last_message_kind: 'text', last_message: 'Two\nlines' }, 'Two lines'],
])('names a last message of %j', (row, words) => {
  // The rows go through the real reader, so its field names are tested along with the words.
  expect(readPrivateConversations([row]).map(lastMessagePreview)).toEqual([words]);
});

import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from './ChatThread.ts';

/** The pinned messages, above the list. */
export function ChatTopBar(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

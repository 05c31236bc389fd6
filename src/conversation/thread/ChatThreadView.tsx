import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from './ChatThread.ts';

/** An open conversation: its bars, its messages and its composer. */
export function ChatThreadView(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

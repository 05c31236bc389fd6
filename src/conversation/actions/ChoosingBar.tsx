import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Stands above the list while messages are chosen. */
export function ChoosingBar(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

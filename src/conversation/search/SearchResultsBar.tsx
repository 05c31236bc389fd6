import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Counts the hits and steps through them. */
export function SearchResultsBar(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

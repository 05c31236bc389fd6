import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Offers the hits that are older than the shown messages. */
export function FurtherBackLine(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

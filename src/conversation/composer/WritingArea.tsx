import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** The prepared messages, the composer and the panel under it. */
export function WritingArea(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

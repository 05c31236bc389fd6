import { notBuiltYet } from '../../notBuiltYet.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Takes the composer's place while messages are chosen. */
export function ChosenActionsBar(_: { thread: ChatThread }) {
  notBuiltYet('chat');
  return null;
}

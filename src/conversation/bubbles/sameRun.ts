import type { ChatMessage } from '../../messages/ChatMessage.ts';

const longestPause = 300_000;

/** Whether two neighbouring messages are drawn as one run of bubbles. */
export function sameRun(one: ChatMessage, other: ChatMessage): boolean {
  if (one.mine !== other.mine) return false;
  if (!one.mine && (one.senderId !== other.senderId || one.origin !== other.origin)) return false;
  return !one.at || !other.at || Math.abs(one.at.getTime() - other.at.getTime()) <= longestPause;
}

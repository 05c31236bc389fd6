import { sayTheLastMessageOf } from '../../alerts/live/sayTheLastMessageOf.ts';
import type { PrivateConversation } from '../../chat/PrivateConversation.ts';

type Rows = readonly PrivateConversation[];

const timeOf = (row?: PrivateConversation) => row?.lastMessageAt?.getTime() ?? 0;

/** Offers the last messages that are new since the round before to be read aloud. Nothing is new in a first list. */
export function sayWhatLanded(before: Rows, after: Rows): void {
  if (before.length === 0) return;
  for (const row of after) {
    const earlier = before.find(({ userId }) => userId === row.userId);
    if (timeOf(row) > timeOf(earlier) && !row.lastMessageFromMe) sayTheLastMessageOf(row);
  }
}

import type { FoundIn, FoundMessage } from '../../messages/FoundMessage.ts';

export interface FoundTogether {
  readonly key: string;
  readonly foundIn: FoundIn;
  readonly hits: FoundMessage[];
}

/** Conversations come in the order of their first hits, and keep their hits in order. */
export function byConversation(found: readonly FoundMessage[]): FoundTogether[] {
  const groups = new Map<string, FoundTogether>();
  for (const hit of found) {
    const { foundIn } = hit;
    const { hitScope, chatGroupId, peerUserId, channelId, placeTitle } = foundIn;
    const key = [hitScope, chatGroupId, peerUserId, channelId, placeTitle].join(':');
    const group = groups.get(key) ?? { key, foundIn, hits: [] };
    group.hits.push(hit);
    groups.set(key, group);
  }
  return [...groups.values()];
}

import { perVisit } from '../account/visit/perVisit.ts';
import { ScreenCache } from '../storage/ScreenCache.ts';
import type { PrivateConversation } from './PrivateConversation.ts';

/** The list of private conversations as it was last seen, under "private-conversations". */
export const ChatConversationsCache = {
  of: perVisit(() => new ScreenCache<readonly PrivateConversation[]>(2, 1_800_000)),
};

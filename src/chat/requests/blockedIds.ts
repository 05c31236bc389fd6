import { BehaviorSubject } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';

/** The people whom an account has blocked. `BlockedUsers` keeps them. */
export const blockedIds = perVisit(() => new BehaviorSubject<ReadonlySet<number>>(new Set()));

/** The server takes nothing for a private conversation with one of them, and gives no reason of its own. */
export function isClosedByABlock(visit: AccountVisit, conversation: ConversationId): boolean {
  if (conversation.scope !== 'private' || conversation.peer === 'system') return false;
  return blockedIds(visit).value.has(conversation.peer);
}

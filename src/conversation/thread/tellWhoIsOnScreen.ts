/*
 * Publishes the peer of a private conversation while it is watched, and withdraws it when watching
 * stops or the subscription ends.
 */
import { type Observable, Subscription } from 'rxjs';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { chatScopeOnScreen, privatePeerOnScreen } from '../../navigation/chatOnScreen.ts';

/** While a private conversation is watched, its new messages need no announcement. */
export function tellWhoIsOnScreen(conversation: ConversationId, watched: Observable<boolean>): Subscription {
  if (conversation.scope !== 'private') return Subscription.EMPTY;
  const peer = conversation.peer === 'system' ? 0 : conversation.peer;
  const leave = () => {
    // Another conversation may have put its own peer here meanwhile, and that one must stay.
    if (privatePeerOnScreen.value === peer) privatePeerOnScreen.next(null);
  };
  const following = watched.subscribe((isWatched) => {
    if (!isWatched) return leave();
    chatScopeOnScreen.next('private');
    privatePeerOnScreen.next(peer);
  });
  // Unsubscribing while still watched emits no `false`, so the peer has to be withdrawn here.
  following.add(leave);
  return following;
}

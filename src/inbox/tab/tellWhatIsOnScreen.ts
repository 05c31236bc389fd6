/*
 * Passes the conversation that is shown on to the subjects that the rest of the app asks, and
 * clears them when the subscription ends.
 */
import { type Observable, Subscription } from 'rxjs';
import type { ConversationId } from '../../messages/ConversationId.ts';
import {
  channelChatOnScreen,
  chatScopeOnScreen,
  privatePeerOnScreen,
} from '../../navigation/chatOnScreen.ts';

/** For as long as the chat tab is the current one. */
export function tellWhatIsOnScreen(shown: Observable<ConversationId | null>): Subscription {
  const telling = new Subscription(() => tell(null));
  telling.add(shown.subscribe(tell));
  return telling;
}

function tell(shown: ConversationId | null): void {
  const peer = shown?.scope === 'private' ? shown.peer : null;
  channelChatOnScreen.next(shown?.scope === 'channel');
  chatScopeOnScreen.next(shown?.scope ?? null);
  // The system thread has no person's id and goes by 0, while null means that no private
  // conversation is shown.
  privatePeerOnScreen.next(peer === 'system' ? 0 : peer);
}

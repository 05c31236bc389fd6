import type { Subscription } from 'rxjs';
import { activeChannel } from '../../channel/activeChannel.ts';
import {
  channelChatOnScreen,
  chatScopeOnScreen,
  privatePeerOnScreen,
} from '../../navigation/chatOnScreen.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { ChatThread } from './ChatThread.ts';

/** One conversation may come to the front before the other has left it. */
let onScreen: ChatThread | null = null;

/** While a conversation is in front, however it was opened, nothing announces its messages. */
export function tellWhatIsOnScreen(thread: ChatThread): Subscription {
  const leave = () => {
    if (onScreen === thread) tell(null);
  };
  const telling = thread.inFront.subscribe((inFront) =>
    inFront && thread.inputs.mayRead ? tell(thread) : leave(),
  );
  telling.add(leave);
  return telling;
}

function tell(thread: ChatThread | null): void {
  onScreen = thread;
  const shown = thread?.inputs.conversation;
  const peer = shown?.scope === 'private' ? shown.peer : null;
  // A search can lead to the conversation of another channel.
  channelChatOnScreen.next(shown?.scope === 'channel' && shown.channelId === activeChannel(prefs()));
  chatScopeOnScreen.next(shown?.scope ?? null);
  privatePeerOnScreen.next(peer === 'system' ? 0 : peer);
}

import type { Subscription } from 'rxjs';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import type { ChatThread } from './ChatThread.ts';

/** While a conversation is in front, however it was opened, nothing announces its messages. */
export function tellWhatIsOnScreen(thread: ChatThread): Subscription {
  // One may come to the front before the other has left it, and both may be of the same conversation.
  const conversation = { ...thread.inputs.conversation };
  const leave = () => {
    if (conversationOnScreen.value === conversation) conversationOnScreen.next(null);
  };
  const telling = thread.inFront.subscribe((inFront) =>
    inFront && thread.inputs.mayRead ? conversationOnScreen.next(conversation) : leave(),
  );
  telling.add(leave);
  return telling;
}

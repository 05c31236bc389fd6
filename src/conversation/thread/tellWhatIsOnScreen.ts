import { combineLatest, distinctUntilChanged, map, type Subscription } from 'rxjs';
import { conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import type { ChatThread } from './ChatThread.ts';

/** While a conversation's latest messages are in front, however it was opened, nothing announces them. */
export function tellWhatIsOnScreen(thread: ChatThread): Subscription {
  // One may come to the front before the other has left it, and both may be of the same conversation.
  const conversation = { ...thread.inputs.conversation };
  const leave = () => {
    if (conversationOnScreen.value === conversation) conversationOnScreen.next(null);
  };
  const showsTheLatest = combineLatest([thread.inFront, thread.state]).pipe(
    map(([inFront, { anchor }]) => inFront && anchor === null && thread.inputs.mayRead),
    distinctUntilChanged(),
  );
  const telling = showsTheLatest.subscribe((does) =>
    does ? conversationOnScreen.next(conversation) : leave(),
  );
  telling.add(leave);
  return telling;
}

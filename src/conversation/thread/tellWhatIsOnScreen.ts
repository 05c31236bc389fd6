import {
  type BehaviorSubject,
  combineLatest,
  distinctUntilChanged,
  map,
  type Observable,
  Subscription,
} from 'rxjs';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { conversationInFront, conversationOnScreen } from '../../navigation/chatOnScreen.ts';
import type { ChatThread } from './ChatThread.ts';

/** While a conversation's latest messages are in view, however it was opened, nothing announces them. */
export function tellWhatIsOnScreen(thread: ChatThread): Subscription {
  // An object of its own: two threads of one conversation may overlap, and each takes back only what it has told.
  const conversation = { ...thread.inputs.conversation };
  const listsTheLatest = combineLatest([thread.inFront, thread.state]).pipe(
    map(([inFront, { anchor }]) => inFront && anchor === null && thread.inputs.mayRead),
  );
  const showsTheLatest = combineLatest([listsTheLatest, thread.scrolling.isAtFoot]).pipe(
    map(([lists, isAtFoot]) => lists && isAtFoot),
  );
  const telling = new Subscription();
  telling.add(tellWhile(listsTheLatest, conversationInFront, conversation));
  telling.add(tellWhile(showsTheLatest, conversationOnScreen, conversation));
  return telling;
}

function tellWhile(
  isSo: Observable<boolean>,
  where: BehaviorSubject<ConversationId | null>,
  conversation: ConversationId,
): Subscription {
  const leave = () => {
    if (where.value === conversation) where.next(null);
  };
  const telling = isSo
    .pipe(distinctUntilChanged())
    .subscribe((is) => (is ? where.next(conversation) : leave()));
  telling.add(leave);
  return telling;
}

import { filter, take, takeUntil, timer } from 'rxjs';
import type { ConversationId } from '../messages/ConversationId.ts';
import { conversationOnScreen, isOnScreen } from '../navigation/chatOnScreen.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** No such card waits or stands for longer. */
const goneAfter = 30_000;

/** The card of a message goes as soon as its conversation is open, by whichever way the person went there. */
export function takeBackOnceRead(conversation: ConversationId, dedupeKey: string): void {
  const opened = conversationOnScreen.pipe(filter(() => isOnScreen(conversation)));
  opened
    .pipe(take(1), takeUntil(timer(goneAfter)))
    .subscribe(() => AppNotifications.instance.takeBack(dedupeKey));
}

import { ServerClock } from '../../account/requests/ServerClock.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { valueOrNull } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { notice } from '../../messages/alerts/phrasings.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { cardKeyOf } from './alertCard.ts';

const isLateAfter = 60_000;

/**
 * A phone without a line hears late of a call for help. No alert says when that was, but its message in the chat does.
 * `since`: when the alert came, if its card says so.
 */
export async function sayWhenTheyCalled(visit: AccountVisit, alert: AppAlert, since?: Date): Promise<void> {
  const conversation = alert.kind === 'emergency' ? AppAlert.conversationOf(alert) : null;
  if (!conversation) return;
  const cameAt = since ?? new Date();
  const messages = valueOrNull(await new CustomerChatService(visit).history(conversation, { peek: true }));
  const sentAt = messages?.find(({ id }) => id === alert.messageId)?.at;
  const at = sentAt && ServerClock.here(sentAt);
  if (!at || cameAt.getTime() - at.getTime() < isLateAfter) return;
  const words = (time: Date) => notice('sos.since', { time: clockTime(time) });
  const before = since ? words(since) : '';
  AppNotifications.instance.reword(cardKeyOf(alert.wakeId), (text) =>
    text.endsWith(words(at)) ? text : NoticeWords.join(text.replace(before, ''), words(at)),
  );
}

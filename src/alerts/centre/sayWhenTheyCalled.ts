import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { valueOrNull } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { ago } from '../../host/ago.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { notice } from '../../messages/alerts/phrasings.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { cardKeyOf } from './alertCard.ts';

const isLateAfter = 60_000;

/** A phone without a line hears late of a call for help. No alert says when that was, but its message in the chat does. */
export async function sayWhenTheyCalled(visit: AccountVisit, alert: AppAlert): Promise<void> {
  const conversation = alert.kind === 'emergency' ? AppAlert.conversationOf(alert) : null;
  if (!conversation) return;
  const messages = valueOrNull(await new CustomerChatService(visit).history(conversation, { peek: true }));
  const at = messages?.find(({ id }) => id === alert.messageId)?.at;
  if (!at || ago(at) < isLateAfter) return;
  const since = notice('sos.since', { time: clockTime(at) });
  AppNotifications.instance.reword(cardKeyOf(alert.wakeId), (text) =>
    text.endsWith(since) ? text : NoticeWords.join(text, since),
  );
}

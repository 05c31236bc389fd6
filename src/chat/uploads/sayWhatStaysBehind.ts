import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** Uploads end with their account's visit, and nobody would look for them there. */
export function sayWhatStaysBehind(): void {
  AppNotifications.instance.warning(t('chat.notAllSent'), {
    dedupeKey: 'chat-stays-behind',
    outlastsTheAccount: true,
    waitsForThem: false,
  });
}

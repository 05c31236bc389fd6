/*
 * Warns that joining is closed, under one fixed dedupeKey that repeated calls share.
 */
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

export function sayTheWayInIsClosed(): void {
  AppNotifications.instance.warning(t('ptt.dial.joinClosed'), {
    dedupeKey: 'channel-join-closed',
    whenLocked: true,
  });
}

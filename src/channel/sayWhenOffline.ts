/*
 * Follows Connectivity.changes and keeps one offline card in step with it, until the caller ends
 * the subscription.
 */
import type { Subscription } from 'rxjs';
import WifiOff from '~icons/material-symbols/wifi-off-rounded';
import { Connectivity } from '../network/Connectivity.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

const dedupeKey = 'network-state';

/** Once for the device, however many connections it holds. */
export const sayWhenOffline = (): Subscription =>
  Connectivity.changes.subscribe((kind) => {
    const toasts = AppNotifications.instance;
    // Any kind but 'none' takes the card back, so a change from one working connection to another
    // comes through here too, with no card standing.
    if (kind !== 'none') toasts.takeBack(dedupeKey);
    else toasts.warning(NoticeWords.text('notice.offline'), { dedupeKey, icon: WifiOff, whenLocked: true });
  });

import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { activeChannel } from '../activeChannel.ts';

/** The organisation has taken the person off the channel: ends whatever was on there, and tells them. */
export function leaveChannelThatWasTakenAway(store: SharedPrefsStorageService, leave: () => void): void {
  if (!activeChannel(store)) return;
  leave();
  AppNotifications.instance.warning(t('ptt.takenOffChannel'), { whenLocked: true, waitsForThem: true });
}

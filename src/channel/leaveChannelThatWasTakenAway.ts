import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** The organisation has taken the person off the channel: ends whatever was on there, and tells them. */
export async function leaveChannelThatWasTakenAway(
  store: SharedPrefsStorageService,
  leaveChannel: () => void,
  stopSession: () => Promise<void>,
): Promise<void> {
  if (!store.getStringValue('room_name')?.trim()) return;
  await store.removeKey('room_name');
  await store.removeKey('socket_id');
  leaveChannel();
  await stopSession();
  AppNotifications.instance.warning(t('ptt.takenOffChannel'));
}

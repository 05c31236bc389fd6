import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** False, with a toast that says why, where private chats are closed for the account. */
export function mayOpenPrivateChatOrSay(): boolean {
  const { mayOpenPrivateChat } = AppPermissions.of(prefs());
  if (!mayOpenPrivateChat) AppNotifications.instance.warning(t('chat.privateClosed'));
  return mayOpenPrivateChat;
}

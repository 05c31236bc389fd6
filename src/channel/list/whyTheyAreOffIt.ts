import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

const aboutTheChannel = ['customer_channel_denied', 'rtc_admission_denied'];

/** For somebody whom the service has refused their channel for good. */
export function whyTheyAreOffIt(
  store: SharedPrefsStorageService,
  { code, message }: AccountRepositoryException,
): string {
  if (!aboutTheChannel.includes(code.trim().toLowerCase())) return message;
  // It is there from when the service lets them on.
  return t(store.getStringValue('socket_id') ? 'ptt.takenOffChannel' : 'ptt.channelDenied');
}

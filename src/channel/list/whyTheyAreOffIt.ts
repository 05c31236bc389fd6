import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** Else it is about the person or their device, and no other channel would take them either. */
export const isAboutTheChannel = ({ code }: AccountRepositoryException): boolean =>
  ['customer_channel_denied', 'rtc_admission_denied', 'channel_denied'].includes(code.trim().toLowerCase());

/** For somebody whom the service has refused their channel for good. */
export function whyTheyAreOffIt(
  store: SharedPrefsStorageService,
  refusal: AccountRepositoryException,
): string {
  if (!isAboutTheChannel(refusal)) return refusal.message;
  // It is there from when the service lets them on.
  return t(store.getStringValue('socket_id') ? 'ptt.takenOffChannel' : 'ptt.channelDenied');
}

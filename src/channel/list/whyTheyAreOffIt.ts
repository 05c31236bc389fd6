import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** Else it is about the person or their device, and no other channel would take them either. */
export const isAboutTheChannel = ({ errorState }: AccountRepositoryException): boolean =>
  errorState === 'channelDenied' || errorState === 'rtcAdmissionDenied';

/** For somebody whom the service has refused their channel for good. */
export function whyTheyAreOffIt(
  store: SharedPrefsStorageService,
  refusal: AccountRepositoryException,
): string {
  if (!isAboutTheChannel(refusal)) return refusal.message;
  // It is there from when the service lets them on.
  return t(store.getStringValue('socket_id') ? 'ptt.takenOffChannel' : 'ptt.channelDenied');
}

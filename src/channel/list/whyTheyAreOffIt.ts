import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** For somebody whom the service has refused their channel for good. */
export function whyTheyAreOffIt(
  store: SharedPrefsStorageService,
  refusal: AccountRepositoryException,
): string {
  if (refusal.means.about !== 'theChannel') return refusal.message;
  // It is there from when the service lets them on.
  return t(store.getStringValue('socket_id') ? 'ptt.takenOffChannel' : 'ptt.channelDenied');
}

import { isOnACallOrAnSos } from '../calls/isOnACallOrAnSos.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** From wherever the person is. It would cover the way to answer a call, or to stop an SOS. */
export function openTheCheck(): void {
  if (isOnACallOrAnSos()) sayWhatComesFirst();
  else void Pages.goTo('/settings/headset-check');
}

export function sayWhatComesFirst(): void {
  AppNotifications.instance.warning(t('livedebug.endFirst'), { dedupeKey: 'headset-check-waits' });
}

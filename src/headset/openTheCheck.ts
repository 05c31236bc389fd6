import { firstValueFrom, skip } from 'rxjs';
import { turnOf } from '../calls/interruptions/turnOf.ts';
import { isPageOpen, openPages } from '../ui/pages/openPages.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

const path = '/settings/headset-check';

/** From wherever the person is. It would cover the way to answer a call, or to stop an SOS. */
export async function openTheCheck(): Promise<void> {
  if (turnOf('headsetTest') !== 'now') return sayWhatComesFirst();
  // A test may be running on it, under other pages: those close.
  while (Pages.address !== path && isPageOpen(path)) {
    const change = firstValueFrom(openPages.pipe(skip(1)));
    await Pages.leave(Pages.address);
    await change;
  }
  await Pages.goTo(path);
}

export function sayWhatComesFirst(): void {
  AppNotifications.instance.warning(t('livedebug.endFirst'), {
    dedupeKey: 'headset-check-waits',
    waitsForThem: false,
  });
}

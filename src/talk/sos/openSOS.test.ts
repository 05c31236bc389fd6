/*
 * Presses for help as a signed-in person on the quiet channel fixture, with a colleague's critical
 * card already up, and checks the order of the cards.
 */
import { expect, it, onTestFinished } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { openSOS } from './openSOS.ts';

it('says at once why nobody hears of their SOS, also over the card of a colleague who calls', async () => {
  const store = await signedInPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  aQuietChannel(store);
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(toasts.showAtMost(1));
  onTestFinished(() => toasts.clear());
  toasts.critical('Mei needs help', 'mei', { emergencyNumber: 7 });
  await openSOS();
  // The refusal carries an infinite emergency number, so it comes before Mei's 7 although her card
  // was there first.
  expect(toasts.cards.map(({ key }) => key)).toEqual(['sos-refused', 'mei']);
});

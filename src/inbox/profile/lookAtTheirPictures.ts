/*
 * Fetches the ids of a person's shared pictures, then all their addresses at once, and opens the
 * viewer or says why there is nothing to see.
 */
import Person from '~icons/material-symbols/person-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { PictureViewer } from '../../account/profile/PictureViewer.tsx';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** Shows the pictures that a colleague shares, or else their face. */
export async function lookAtTheirPictures(card: PeerCard, isStillWanted: () => boolean): Promise<void> {
  const { userId, displayName } = card;
  const service = new CustomerProfileService(prefs());
  const ids = await service.theirPictures(userId);
  const shared = await Promise.all((ids ?? []).map((id) => service.theirPictureUrl(userId, id)));
  // Addresses that could not be had are dropped, so [null, 'a'] opens with 'a' alone; the avatar
  // steps in only when none came.
  const addresses = (shared.some(Boolean) ? shared : [avatarUrlOf(card)]).filter((one) => one !== null);
  // Asked after the last await, so a closed profile gets neither viewer nor toast.
  if (!isStillWanted()) return;
  if (addresses.length > 0) return PictureViewer.open({ addresses, displayName, subtitle: card.team.trim() });
  // An empty list means no picture; null means the list could not be had now.
  AppNotifications.instance.info(
    t(ids ? 'profile.noPicture' : 'profile.picturesNotNow', { name: displayName }),
    {
      icon: Person,
      dedupeKey: `no-picture-${userId}`,
    },
  );
}

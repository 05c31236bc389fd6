/*
 * Builds the address of a colleague's picture from the active endpoint and a version stamp,
 * without any request.
 */
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { PersonPictureStore } from './PersonPictureStore.ts';

/** Where a colleague's picture is; null for somebody who has none. */
export function avatarUrlOf({ userId, hasAvatar }: { userId: number; hasAvatar: boolean }): string | null {
  const base = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(prefs());
  if (!hasAvatar || userId <= 0 || !base) return null;
  // Another stamp makes another address, even though the path stays the same.
  return `${base}/profile/avatar/${userId}?v=${PersonPictureStore.instance.stampFor(userId)}`;
}

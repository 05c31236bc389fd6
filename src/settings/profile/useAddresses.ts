/*
 * Looks up the image addresses of all ready-made and own pictures of a profile and gives them as
 * one map. The map is empty at first and is replaced as a whole once every lookup has ended, not
 * picture by picture.
 */
import { useEffect, useState } from 'react';
import type { AvatarChoices } from '../../account/profile/AvatarChoices.ts';
import type { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';

/** A ready-made picture's by its key, an own one's by its id. */
export type Addresses = ReadonlyMap<string | number, string | null>;

export function useAddresses(
  service: CustomerProfileService,
  profile: AvatarChoices | null | undefined,
): Addresses {
  const [addresses, setAddresses] = useState<Addresses>(new Map());
  useEffect(() => {
    // Without a profile nothing is looked up, and addresses found earlier stay.
    if (!profile) return;
    // Keeps a slow lookup for an earlier profile from overwriting the map of a newer one.
    let isWanted = true;
    void Promise.all([
      ...profile.presets.map(async ({ key }) => [key, await service.presetImageUrl(key)] as const),
      ...profile.pictures.map(async ({ id }) => [id, await service.myPictureUrl(id)] as const),
    ]).then((found) => isWanted && setAddresses(new Map<string | number, string | null>(found)));
    return () => {
      isWanted = false;
    };
  }, [service, profile]);
  return addresses;
}

import { useEffect, useState } from 'react';
import type { AvatarChoices } from '../../account/profile/AvatarChoices.ts';
import type { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { OwnProfileSignal } from '../../account/profile/OwnProfileSignal.ts';
import { useValue } from '../../ui/useValue.ts';

/** The own profile, read anew whenever it may have changed. Undefined at first; null when it can't be read. */
export function useOwnProfile(service: CustomerProfileService): AvatarChoices | null | undefined {
  const revision = useValue(OwnProfileSignal.revision);
  const [profile, setProfile] = useState<AvatarChoices | null>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count says when to read again
  useEffect(() => {
    let isWanted = true;
    void service.wholeProfile().then((found) => isWanted && setProfile((before) => found ?? before ?? null));
    return () => {
      isWanted = false;
    };
  }, [service, revision]);
  return profile;
}

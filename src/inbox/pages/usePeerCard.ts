import { useEffect, useState } from 'react';
import { merge, skip } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { lastDirectory } from '../../people/lastDirectory.ts';
import { useValue } from '../../ui/useValue.ts';
import { PublicProfile } from '../profile/PublicProfile.ts';

/** A colleague's card, fetched again whenever the directory has changed, and when the device is online again. */
export function usePeerCard(userId: number | null): PeerCard | null {
  const visit = useValue(AccountVisit.current);
  const [card, setCard] = useState<PeerCard | null>(null);

  useEffect(() => {
    if (!visit || userId === null) return;
    const profile = new PublicProfile(visit, userId);
    const following = profile.state.subscribe((state) => setCard(state.card));
    following.add(
      merge(lastDirectory, Connectivity.changes.pipe(skip(1))).subscribe(() => void profile.load()),
    );
    return () => following.unsubscribe();
  }, [visit, userId]);

  return card?.userId === userId ? card : null;
}

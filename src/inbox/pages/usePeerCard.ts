/*
 * Loads one person's card into React state and reloads it while the page is in front and the app
 * is resumed. Each run of the effect makes one PublicProfile and one subscription; the state
 * listener, the reload triggers and the poll all hang on that subscription, so one unsubscribe
 * ends them together.
 */
import { useEffect, useState } from 'react';
import { merge, skip } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { lastDirectory } from '../../people/lastDirectory.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';
import { PublicProfile } from '../profile/PublicProfile.ts';

/** Nothing tells who comes and goes. */
const refreshesEvery = 30_000;

/** A colleague's card, kept fresh while somebody looks at it. */
export function usePeerCard(userId: number | null): PeerCard | null {
  const visit = useValue(AccountVisit.current);
  const isOnScreen = useValue(appLifecycle) === 'resumed';
  const isLookedAt = useIsInFront() && isOnScreen;
  const [card, setCard] = useState<PeerCard | null>(null);

  useEffect(() => {
    if (!visit || userId === null || !isLookedAt) return;
    const profile = new PublicProfile(visit, userId);
    // A state without a card keeps the earlier one, so looking away and back does not blank the
    // page.
    const following = profile.state.subscribe((state) => setCard((before) => state.card ?? before));
    following.add(
      merge(lastDirectory, Connectivity.changes.pipe(skip(1))).subscribe(() => void profile.load()),
    );
    const round = () => profile.load();
    new SteadyPoll({ every: refreshesEvery, round, atStart: false }).startFor(following);
    return () => following.unsubscribe();
  }, [visit, userId, isLookedAt]);

  // After a change from person 3 to 4 the state still holds card 3 until 4 arrives; the comparison
  // gives null meanwhile.
  return card?.userId === userId ? card : null;
}

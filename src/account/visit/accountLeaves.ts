import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { AccountLeaving } from './AccountLeaving.ts';
import { AccountVisit } from './AccountVisit.ts';
import { announceLeaving } from './tellOfLeavings.ts';

type Store = SharedPrefsStorageService;

const beingTold = new Set<Promise<void>>();
/** The scope that was in force and has left. Two ways out can meet, such as a sign-out and a refusal. */
const goneAlready = new WeakMap<Store, string>();

/**
 * Every way out leads here. The visit ends and `takeAway` starts before this returns, so that nothing comes between
 * them; the listener is told once what is stored has been taken away.
 */
export function accountLeaves(
  store: Store,
  leaving: AccountLeaving,
  takeAway: () => Promise<unknown> = async () => {},
): Promise<void> {
  const { scopeId, why, wasInForce } = leaving;
  const isNews = why === 'removed' || !wasInForce || goneAlready.get(store) !== scopeId;
  if (wasInForce) {
    goneAlready.set(store, scopeId);
    endTheVisit();
  }
  const told = takeAway()
    .finally(async () => {
      if (isNews) await announceLeaving(leaving);
    })
    .then(() => {})
    .finally(() => beingTold.delete(told));
  beingTold.add(told);
  return told;
}

/** The scope that was in force last, while none is. A page that was loaded again doesn't know. */
export const whoLeftLast = (store: Store): string | null => goneAlready.get(store) ?? null;

/** The next sign-in waits for this: a late `forget` would take what belongs to the new account. */
export async function leavingsAreTold(): Promise<void> {
  while (beingTold.size > 0) await Promise.allSettled(beingTold);
}

/** The account in force now has not left yet, even if it is the one that left last. */
export function accountsHaveSettled(store: Store): void {
  goneAlready.delete(store);
}

function endTheVisit(): void {
  const visit = AccountVisit.current.value;
  if (!visit) return;
  try {
    visit.end();
  } catch (error) {
    // The other things have been ended, and the one that failed keeps nobody signed in.
    console.error(error);
  }
  AccountVisit.current.next(null);
}

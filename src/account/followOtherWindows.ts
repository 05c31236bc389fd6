import { debounceTime, filter, map, merge, type Subscription, tap } from 'rxjs';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { SessionState } from './SessionState.ts';
import { storedAccounts } from './saved/storedAccounts.ts';
import type { WhyAnAccountLeaves } from './visit/AccountLeaving.ts';
import { AccountVisit, type WhichAccount } from './visit/AccountVisit.ts';
import { accountLeaves, leavingInAnotherWindow } from './visit/accountLeaves.ts';
import { beginVisitWithinAChange } from './visit/beginVisit.ts';

type Store = SharedPrefsStorageService;

const keysOfWhoIsIn: readonly PlainKey[] = [
  'active_server_id',
  'active_account_id',
  'is_user_login',
  'auth_mode',
];
/** They matter only while the account in force is kept waiting here. */
const keysOfWhoMayEnter: readonly PlainKey[] = ['api_session_present', 'active_bootstrap_trust_expires_at'];
/** One account leaves and the next one comes in many small writes. */
const settlesWithin = 500;

/**
 * All windows of the app share one sign-in. When somebody signs out in another one, or goes on as somebody else, this
 * window does as well. `startOver` leaves the page that is open: it shows the person who was in.
 */
export function followOtherWindows(store: Store, startOver: () => void): Subscription {
  const leavings = store.toldByOtherWindows.pipe(
    map(leavingInAnotherWindow),
    filter((leaving) => leaving !== null),
    tap((leaving) => {
      if (leaving.wasInForce && leaving.why === 'endedByServer') BootstrapRouteGuard.signInEndedUnasked();
      void accountLeaves(store, leaving);
    }),
    filter(({ wasInForce }) => wasInForce),
  );
  const changes = store.changedElsewhere.pipe(
    filter(
      (key) =>
        keysOfWhoIsIn.includes(key) || (!AccountVisit.current.value && keysOfWhoMayEnter.includes(key)),
    ),
  );
  return merge(leavings, changes)
    .pipe(debounceTime(settlesWithin))
    .subscribe(async () => {
      AppNotifications.instance.clear();
      await CustomerAccountScope.oneChangeAtATime(store, () => catchUp(store));
      startOver();
      SessionState.instance.next();
    });
}

async function catchUp(store: Store): Promise<void> {
  const visit = AccountVisit.current.value;
  if (visit && visit.scopeId !== CustomerAccountScope.activeScopeId(store)) {
    const { scopeId, accountId, serverId } = visit;
    const why = whyItSeemsToHaveLeft(store, visit);
    if (why === 'removed' && !BootstrapRouteGuard.claimsASignIn(store))
      BootstrapRouteGuard.signInEndedUnasked();
    await accountLeaves(store, { scopeId, accountId, serverId, why, wasInForce: true, elsewhere: true });
  }
  CustomerAccountScope.changedInAnotherWindow(store);
  await beginVisitWithinAChange(store);
}

/** The other window's word was missed, because this one was only just opening. */
function whyItSeemsToHaveLeft(
  store: Store,
  { scopeId, accountId, serverId }: WhichAccount,
): WhyAnAccountLeaves {
  if (!storedAccounts.read(store).some((one) => one.id === accountId && one.serverId === serverId)) {
    return 'removed';
  }
  const hasASession = store.getBoolValue(CustomerAccountScope.scopedKey('api_session_present', scopeId));
  return hasASession ? 'switched' : 'signedOut';
}

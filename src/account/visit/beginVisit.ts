import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { SessionState } from '../SessionState.ts';
import { AccountVisit } from './AccountVisit.ts';
import { accountsHaveSettled, leavingsAreTold } from './accountLeaves.ts';

type Store = SharedPrefsStorageService;

/**
 * The last step of every way in, once all of the account is stored. Nothing happens while it may not enter, or when
 * its visit is under way already.
 */
export function beginVisit(store: Store): Promise<void> {
  return CustomerAccountScope.betweenChanges(() => beginVisitWithinAChange(store));
}

/** For the end of a change of account or server, which has its turn already. */
export async function beginVisitWithinAChange(store: Store): Promise<void> {
  await leavingsAreTold();
  const account = CustomerAccountScope.accountInForce(store);
  if (!account || AccountVisit.current.value || !mayEnter(store)) return;
  accountsHaveSettled(store);
  for (const key of ['sign_out_chosen', 'new_password_sent'] as const) {
    if (store.hasKey(key)) void store.removeKey(key);
  }
  AccountVisit.current.next(new AccountVisit(account));
}

/** The last step of a change in which an account comes back with the session that it had. */
export async function accountCameBack(store: Store): Promise<void> {
  if (store.getStringValue('auth_mode') === 'guest') await store.setStringValue('auth_mode', 'logged_in');
  await beginVisitWithinAChange(store);
  SessionState.instance.next();
}

function mayEnter(store: Store): boolean {
  return (
    !BootstrapRouteGuard.needsNewProof(store) &&
    BootstrapRouteGuard.hasRoutableSignedInAccount(store) &&
    !store.getBoolValue('must_change_password')
  );
}

import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { storedAccounts } from './saved/storedAccounts.ts';
import { sayGoodbye, sessionInForce } from './session/sayGoodbye.ts';
import { accountLeaves } from './visit/accountLeaves.ts';

/**
 * At a start, a sign-in that can't enter the app any more is dropped. Its secrets stay, for the sign-in page to renew. But
 * whoever was signing out when their page was killed is out, and no guest comes back to the visit before: the server
 * hears that they have left.
 */
export async function dropAStaleSignIn(store: SharedPrefsStorageService): Promise<void> {
  await CustomerAccountScope.finishTheChange(store);
  const signedOut = BootstrapRouteGuard.whoIsSigningOut(store);
  const isStale =
    store.getBoolValue('is_user_login') && !BootstrapRouteGuard.hasRoutableSignedInAccount(store);
  if (!signedOut && !isStale) return;
  const isGone = signedOut || BootstrapRouteGuard.isStoredGuestVisit(store);
  const session = isGone ? await sessionInForce(store) : null;
  if (signedOut && !CustomerAccountScope.activeScopeId(store)) await leaveAnew(store, signedOut);
  await BootstrapRouteGuard.clearStaleSignIn(store, signedOut ? 'signedOut' : 'leadsNowhere', {
    clearSecureSession: signedOut !== null,
  });
  if (session) void sayGoodbye(session);
}

/** The page was killed when they were no longer in force, and not all that was theirs had gone. */
async function leaveAnew(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
  const accounts = storedAccounts
    .read(store)
    .map(({ id, serverId }) => CustomerAccountScope.whichAccount(id, serverId));
  const account = accounts.find((one) => one.scopeId === scopeId);
  if (!account) return;
  await accountLeaves(store, { ...account, why: 'signedOut', wasInForce: true }, () =>
    CustomerAccountScope.clearScopedRuntime(store, scopeId),
  );
}

import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { removeWhatWasReceived } from './saved/removeWhatWasReceived.ts';
import { sayGoodbye, sessionInForce } from './session/sayGoodbye.ts';

/**
 * At a start, a sign-in that can't enter the app any more is dropped. Its secrets stay, for the sign-in page to renew. But
 * whoever was signing out when their page was killed is out, and no guest comes back to the visit before: the server
 * hears that they have left.
 */
export async function dropAStaleSignIn(store: SharedPrefsStorageService): Promise<void> {
  const signedOut = BootstrapRouteGuard.whoIsSigningOut(store);
  const isStale =
    store.getBoolValue('is_user_login') && !BootstrapRouteGuard.hasRoutableSignedInAccount(store);
  if (!signedOut && !isStale) return;
  const isGone = signedOut || BootstrapRouteGuard.isStoredGuestVisit(store);
  const session = isGone ? await sessionInForce(store) : null;
  // The page may have been killed between the account and what it had received.
  if (signedOut) await removeWhatWasReceived(store, signedOut);
  await BootstrapRouteGuard.clearStaleSignIn(store, signedOut ? 'signedOut' : 'leadsNowhere', {
    clearSecureSession: signedOut !== null,
  });
  if (session) void sayGoodbye(session);
}

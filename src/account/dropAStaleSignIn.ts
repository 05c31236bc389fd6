import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { sayGoodbye, sessionInForce } from './session/sayGoodbye.ts';

/**
 * At a start, a sign-in that can't enter the app any more is dropped. Its secrets stay, for the sign-in page to renew. But
 * no guest comes back to the visit before, and their place is wanted: the server hears that they have left.
 */
export async function dropAStaleSignIn(store: SharedPrefsStorageService): Promise<void> {
  if (!store.getBoolValue('is_user_login') || BootstrapRouteGuard.hasRoutableSignedInAccount(store)) return;
  const visit = BootstrapRouteGuard.isStoredGuestVisit(store) ? await sessionInForce(store) : null;
  await BootstrapRouteGuard.clearStaleSignIn(store, 'leadsNowhere', { clearSecureSession: false });
  if (visit) void sayGoodbye(visit);
}

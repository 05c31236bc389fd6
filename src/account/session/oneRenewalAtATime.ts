import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';

/**
 * A refresh token serves only once, so one page or worker at a time renews. Who had to wait finds the new session
 * and takes it over; who knows which token the server refused finds it also where it was there a moment before.
 */
export async function oneRenewalAtATime<T>(
  store: SharedPrefsStorageService,
  renew: () => Promise<T>,
  takeOver: () => Promise<T>,
  refusedToken?: string,
): Promise<T> {
  const before = refusedToken ?? (await store.getSecureStringValueFresh('api_token'));
  return withLock(`session_renewal::${CustomerAccountScope.activeScopeId(store)}`, async () => {
    const now = await store.getSecureStringValueFresh('api_token');
    return now && now !== before ? takeOver() : renew();
  });
}

import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';

/**
 * A refresh token serves only once, so one window or worker at a time renews. Who had to wait finds the new session
 * and takes it over.
 */
export async function oneRenewalAtATime<T>(
  store: SharedPrefsStorageService,
  renew: () => Promise<T>,
  takeOver: () => Promise<T>,
): Promise<T> {
  const before = await store.getSecureStringValueFresh('api_token');
  return withLock(`session_renewal::${CustomerAccountScope.activeScopeId(store)}`, async () => {
    const now = await store.getSecureStringValueFresh('api_token');
    return now && now !== before ? takeOver() : renew();
  });
}

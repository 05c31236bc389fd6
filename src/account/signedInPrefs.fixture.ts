/*
 * Writes the state of a signed-in account straight into a store, without any request.
 * `trustServer` can also be used alone, where a test needs a server but no account. A store that
 * is passed in is changed and handed back, not copied.
 */
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';

/** For tests: a store in which a server is trusted and Ada is signed in on it. */
export async function signedInPrefs(given?: SharedPrefsStorageService): Promise<SharedPrefsStorageService> {
  const store = given ?? (await memoryPrefs());
  await trustServer(store, 'harbour');
  await CustomerAccountScope.setActiveAccountForServer(store, 'ada', 'harbour');
  await store.setSecureStringValue('api_token', 'cvses_ada');
  await store.setBoolValue('is_user_login', true);
  return store;
}

/**
 * Trust runs out `forMs` after the call, by default a minute. A negative value, such as -1, gives
 * a server whose trust is already over.
 */
export async function trustServer(store: SharedPrefsStorageService, id: string, forMs = 60_000) {
  await store.setStringValue('active_server_id', id);
  await store.setStringValue('active_base_url', `https://${id}.example/api/customer/v1`);
  await store.setStringValue('active_socket_url', `wss://${id}.example/rtc/signaling`);
  await store.setBoolValue('active_bootstrap_trusted', true);
  await store.setStringValue('active_bootstrap_trust_expires_at', new Date(Date.now() + forMs).toISOString());
}

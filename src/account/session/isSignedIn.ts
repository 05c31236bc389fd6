import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** Whether there is a session to ask the server with. */
export async function isSignedIn(store: SharedPrefsStorageService): Promise<boolean> {
  return Boolean((await store.getSecureStringValue('api_token'))?.trim());
}

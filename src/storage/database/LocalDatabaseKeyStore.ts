/*
 * Provides the password of the database from the secure store, and makes and writes a new one when
 * none of usable length is there.
 */
import type { SecureStore } from '../SharedPrefsStorageService.ts';

const keyName = 'corvane_local_db_sqlcipher_key_v1';

export const LocalDatabaseKeyStore = {
  async readOrCreateDatabasePassword(secure: SecureStore): Promise<string> {
    const stored = (await secure.read(keyName))?.trim() ?? '';
    // Counted after trimming: 31 characters are replaced, 32 are kept.
    const password = stored.length >= 32 ? stored : newPassword();
    if (password !== stored) await secure.write(keyName, password);
    // Otherwise nobody could read the database after the next start.
    if (!secure.isKept(keyName)) throw new Error('There is no room for the key of the database.');
    return password;
  },
};

/** 32 random bytes in base64url. */
function newPassword(): string {
  // 32 bytes become 44 characters, the last one '=', so the next start accepts the length.
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_');
}

import { readJson } from '../host/readers.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';

/** What is stored under the key as JSON; null when nothing is, or it can't be read. */
export function storedJson(key: PlainKey): unknown {
  return readJson(prefs().getStringValue(key));
}

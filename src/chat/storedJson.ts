import { readJson } from '../host/readers.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';

/** What is stored under the key as JSON; null when nothing is, or it can't be read. */
export function storedJson(key: string): unknown {
  return readJson(prefs().getStringValue(key));
}

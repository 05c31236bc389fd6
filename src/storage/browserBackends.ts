import { CipheredStore } from './CipheredStore.ts';
import { memoryBackends } from './memoryBackends.ts';
import { PlainMirror } from './PlainMirror.ts';
import { SettingsDatabase } from './SettingsDatabase.ts';
import type { StorageBackends } from './SharedPrefsStorageService.ts';

let opened: Promise<StorageBackends> | undefined;

/** The settings and secrets of this device, opened once in each window or worker, whoever asks. */
export function browserBackends(): Promise<StorageBackends> {
  opened ??= openBackends('corvane_settings');
  return opened;
}

/** Never fails: where the browser refuses its database, everything is kept in memory for this run. */
export async function openBackends(name: string): Promise<StorageBackends> {
  try {
    const database = new SettingsDatabase(name);
    await database.open();
    const plain = new PlainMirror(database, name);
    await plain.reload();
    askToKeepIt();
    return { plain, secure: new CipheredStore(database), onlyThisRun: false };
  } catch (error) {
    console.warn('Settings are kept for this run only.', error);
    return memoryBackends();
  }
}

/** Otherwise the browser may throw everything away when the device runs short of space. */
function askToKeepIt(): void {
  // Workers can't ask, and a refusal changes nothing.
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}

import { CipheredStore } from './CipheredStore.ts';
import { PlainMirror } from './PlainMirror.ts';
import { SettingsDatabase } from './SettingsDatabase.ts';
import type { StorageBackends } from './SharedPrefsStorageService.ts';

let opened: Promise<StorageBackends> | undefined;

/** The settings and secrets of this device, opened once in each page or worker. */
export function browserBackends(): Promise<StorageBackends> {
  opened ??= openBackends('corvane_settings');
  return opened;
}

/** Waits as long as the browser takes, and fails where it refuses: an empty store would pass for a new device. */
export async function openBackends(name: string): Promise<StorageBackends> {
  const database = new SettingsDatabase(name);
  await database.open();
  const plain = new PlainMirror(database, name);
  await plain.reload();
  askToKeepIt();
  return { plain, secure: new CipheredStore(database) };
}

/** Otherwise the browser may throw everything away when the device runs short of space. */
function askToKeepIt(): void {
  // Workers can't ask, and a refusal changes nothing.
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}

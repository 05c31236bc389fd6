import { BehaviorSubject } from 'rxjs';
import { CipheredStore } from './CipheredStore.ts';
import { PlainMirror } from './PlainMirror.ts';
import { SettingsDatabase } from './SettingsDatabase.ts';
import type { StorageBackends } from './SharedPrefsStorageService.ts';
import { whatIsKnown } from './whatIsKnown.ts';

const triesEvery = 500;
const isNewsAfter = 3_000;

/** Why the settings have not opened for a while. They go on trying. */
export const whySettingsAreClosed = new BehaviorSubject<'noRoom' | 'unreadable' | null>(null);

let opened: Promise<StorageBackends> | undefined;

/** The settings and secrets of this device, opened once in each page or worker. */
export function browserBackends(): Promise<StorageBackends> {
  opened ??= openBackends('corvane_settings');
  return opened;
}

/** Fails only where the browser stores nothing for us. Else it tries until they open: an empty store would pass for a new device. */
export async function openBackends(name: string): Promise<StorageBackends> {
  const database = new SettingsDatabase(name);
  const [plain, secure] = [new PlainMirror(database, name), new CipheredStore(database)];
  database.wasCleared = async (db) => {
    if (await whatIsKnown.isNeeded()) await Promise.all([plain.putBack(db), secure.putBack(db)]);
    else secure.forget();
  };
  const began = performance.now();
  while (!(await opens())) await new Promise((resolve) => setTimeout(resolve, triesEvery));
  whySettingsAreClosed.next(null);
  askToKeepIt();
  return { plain, secure };

  async function opens(): Promise<boolean> {
    try {
      await Promise.all([plain.load(), secure.load()]);
      return true;
    } catch (error) {
      const why = error instanceof DOMException ? error.name : '';
      if (!globalThis.indexedDB || why === 'SecurityError') throw error;
      if (performance.now() - began > isNewsAfter)
        whySettingsAreClosed.next(why === 'QuotaExceededError' ? 'noRoom' : 'unreadable');
      return false;
    }
  }
}

/** Otherwise the browser may throw everything away when the device runs short of space. */
function askToKeepIt(): void {
  // Workers can't ask, and a refusal changes nothing.
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}

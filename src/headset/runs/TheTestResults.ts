import { readJson, readList } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { HeadsetTestRun } from './HeadsetTestRun.ts';

const key = 'headset_check_runs_v1';
const runsKept = 50;

type Store = Pick<SharedPrefsStorageService, 'getStringValue' | 'setStringValue' | 'isKept'>;

/** The headset tests that were carried out on this device, whoever was signed in. The newest comes first. */
export class TheTestResults {
  private readonly store: Store;

  constructor(store: Store) {
    this.store = store;
  }

  /** Without those that are damaged: they must not cost the others. */
  all(): HeadsetTestRun[] {
    const stored = readList(readJson(this.store.getStringValue(key)));
    return stored.flatMap((run) => HeadsetTestRun.fromJson(run) ?? []);
  }

  /** False, and the person reads so, where the device has no room for it. */
  async add(run: HeadsetTestRun): Promise<boolean> {
    await this.write([run, ...this.all()].slice(0, runsKept));
    const isSaved = this.store.isKept(key);
    if (!isSaved) AppNotifications.instance.error(notSaved);
    return isSaved;
  }

  /** The newest run of each test, by the test's id. */
  latest(): Map<string, HeadsetTestRun> {
    const latest = new Map<string, HeadsetTestRun>();
    for (const run of this.all()) if (!latest.has(run.test)) latest.set(run.test, run);
    return latest;
  }

  of(id: string): HeadsetTestRun[] {
    return this.all().filter(({ test }) => test === id);
  }

  async clear(): Promise<void> {
    await this.write([]);
  }

  private async write(runs: readonly HeadsetTestRun[]): Promise<void> {
    await this.store.setStringValue(key, JSON.stringify(runs.map(HeadsetTestRun.toJson)));
  }
}

export const notSaved = 'This device could not save the result: it has no room left.';

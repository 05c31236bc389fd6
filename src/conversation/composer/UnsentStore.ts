import { filter, map, type Observable } from 'rxjs';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { storedJson } from '../../chat/storedJson.ts';
import { quietly } from '../../network/quietly.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { withLock } from '../../storage/withLock.ts';
import { readUnsent, type Unsent } from './Unsent.ts';

const prefix = 'chat_unsent_';

const isKeyOf = (scopeId: string) => (key: PlainKey) =>
  key.startsWith(prefix) && key.endsWith(CustomerAccountScope.scopedKey('', scopeId));

/**
 * Keeps an account's unsent words through a reload or a switch. Each has a stored key of its own, so that no window
 * writes over another's; every window looks after all of them, since any window may be the last to close.
 */
export class UnsentStore {
  static readonly of = perVisit((visit) => new UnsentStore(visit));

  static async forget(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
    await store.reload();
    const keys = store.keys().filter(isKeyOf(scopeId));
    await Promise.all(keys.map((key) => store.removeKey(key)));
  }

  private readonly visit: AccountVisit;
  /** What this window looks after, by stored key, and whether it got onto the disk. */
  private readonly known = new Map<string, Promise<boolean>>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  /** What other windows do. */
  get elsewhere(): Observable<'written' | 'settled'> {
    return prefs().changedElsewhere.pipe(
      filter(isKeyOf(this.visit.scopeId)),
      map((key) => (prefs().hasKey(key) ? 'written' : 'settled')),
    );
  }

  /** Now, but later than everything stored, also when the clock has been set back. */
  nextTime(): number {
    return Math.max(Date.now(), ...this.all().map(({ writtenAt }) => writtenAt + 1));
  }

  keep(unsent: Unsent): void {
    if (this.visit.isOver) return;
    const key = this.keyFor(unsent);
    const saving = prefs().setStringValue(key, JSON.stringify(unsent));
    this.known.set(
      key,
      saving.then(() => true).catch(() => false),
    );
  }

  async drop(unsent: Unsent): Promise<void> {
    const key = this.keyFor(unsent);
    this.known.delete(key);
    await quietly(() => prefs().removeKey(key));
  }

  /** What an earlier visit or another window has stored, each only once, the oldest first. */
  takeOver(): Unsent[] {
    const found = this.all().filter((unsent) => !this.known.has(this.keyFor(unsent)));
    for (const unsent of found) this.known.set(this.keyFor(unsent), Promise.resolve(true));
    return found.sort((one, other) => one.writtenAt - other.writtenAt);
  }

  /** One window at a time tries to send it. Null, without a try, when another window has settled it. */
  async tryAlone<T>(unsent: Unsent, attempt: () => Promise<T>): Promise<T | null> {
    const key = this.keyFor(unsent);
    const wasSaved = await this.known.get(key);
    return withLock(key, async () => {
      await quietly(() => prefs().reload());
      if (wasSaved === false || prefs().hasKey(key)) return attempt();
      this.known.delete(key);
      return null;
    });
  }

  private all(): Unsent[] {
    const keys = prefs().keys().filter(isKeyOf(this.visit.scopeId));
    return keys.flatMap((key) => readUnsent(storedJson(key)) ?? []);
  }

  private keyFor({ clientKey }: Unsent): PlainKey {
    return CustomerAccountScope.scopedKey(`${prefix}${clientKey}`, this.visit.scopeId);
  }
}

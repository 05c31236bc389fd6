import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { storedJson } from '../../chat/storedJson.ts';
import { quietly } from '../../network/quietly.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { readUnsent, type Unsent } from './Unsent.ts';

const prefix = 'chat_unsent_';

const isKeyOf = (scopeId: string) => (key: PlainKey) =>
  key.startsWith(prefix) && key.endsWith(CustomerAccountScope.scopedKey('', scopeId));

/** Keeps an account's unsent words through a reload or a switch, each under a key of its own. */
export class UnsentStore {
  static readonly of = perVisit((visit) => new UnsentStore(visit));

  private readonly visit: AccountVisit;
  private left: readonly Unsent[];

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.left = this.all().sort((one, other) => one.writtenAt - other.writtenAt);
  }

  /** What an earlier visit has left, the oldest first. Given only once. */
  takeWhatWasLeft(): readonly Unsent[] {
    const { left } = this;
    this.left = [];
    return left;
  }

  /** Now, but later than everything stored, also when the clock has been set back. */
  nextTime(): number {
    return Math.max(Date.now(), ...this.all().map(({ writtenAt }) => writtenAt + 1));
  }

  /** Whether it got onto the disk. */
  async keep(unsent: Unsent): Promise<boolean> {
    if (this.visit.isOver) return false;
    try {
      await prefs().setStringValue(this.keyFor(unsent), JSON.stringify(unsent));
      return true;
    } catch {
      return false;
    }
  }

  drop(unsent: Unsent): Promise<unknown> {
    return quietly(() => prefs().removeKey(this.keyFor(unsent)));
  }

  private all(): Unsent[] {
    const keys = prefs().keys().filter(isKeyOf(this.visit.scopeId));
    return keys.flatMap((key) => readUnsent(storedJson(key)) ?? []);
  }

  private keyFor({ clientKey }: Unsent): PlainKey {
    return CustomerAccountScope.scopedKey(`${prefix}${clientKey}`, this.visit.scopeId);
  }
}

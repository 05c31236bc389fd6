import { Subject } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { readInt, readJson, readObject } from '../../host/readers.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import type { ToastNews } from '../../ui/toasts/AppNotifications.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { AccountVisit } from './AccountVisit.ts';
import { perVisit } from './perVisit.ts';

/** No name may begin with another one and `_`, or the keys of one kind would be taken for the other's. */
type Kind =
  | 'chat_unsent'
  | 'unfinished_answer'
  | 'unfinished_call'
  | 'unfinished_help'
  | 'unfinished_join'
  | 'unfinished_photo'
  | 'unfinished_sending';

export interface Pressed {
  readonly kind: Kind;
  /** Its own among all of its kind. */
  readonly id: string;
  readonly pressedAt: number;
  readonly what: Readonly<Record<string, unknown>>;
}

const holdsFor = 600_000;

/**
 * What somebody has pressed and waits for, each under a key of its own from the press to its outcome. The phone may kill
 * the page at any moment, and whatever is still here when the account comes again was cut off. Whoever finds it then finishes
 * it, or says in one sentence what may not have happened. `sayIfCutOff` does so for what ends with its page in any case.
 */
export class Unfinished {
  static readonly of = perVisit((visit) => new Unfinished(visit));

  /** Later it would happen by surprise. */
  static stillHolds({ pressedAt }: Pressed): boolean {
    return ago(pressedAt) < holdsFor;
  }

  /** Told at each `drop`: by now, nothing may be left. */
  readonly drops = new Subject<void>();

  private readonly visit: AccountVisit;
  private readonly store = prefs();
  private readonly cutOff: Set<PlainKey>;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.cutOff = new Set(this.store.keys());
  }

  /** Before the first `await` after the press, and with what is known of it later. Whether it got onto the disk. */
  async keep(kind: Kind, id: string, what: object = {}): Promise<boolean> {
    if (this.visit.isOver) return false;
    const { store } = this;
    const key = this.keyOf(kind, id);
    const pressedAt = this.read(key)?.pressedAt ?? Date.now();
    await store.setStringValue(key, JSON.stringify({ ...what, pressedAt }));
    return store.isKept(key);
  }

  /** With the outcome, also of what was taken up: the next page may be killed, too. */
  drop(kind: Kind, id: string): Promise<unknown> {
    const gone = this.store.removeKey(this.keyOf(kind, id));
    this.drops.next();
    return gone;
  }

  /** What an earlier visit has left. Given only once. */
  take(kind: Kind, isMeant: (one: Pressed) => boolean = () => true): readonly Pressed[] {
    return this.all(kind).filter((one) => isMeant(one) && this.cutOff.delete(this.keyOf(kind, one.id)));
  }

  /** For the card that names what was cut off. The next page names it again, if this one is killed before they have read it. */
  untilRead(named: readonly Pressed[]): ToastNews {
    return {
      isKnown: () => false,
      wasSeen: () => {
        for (const { kind, id } of named) void this.drop(kind, id);
      },
    };
  }

  all(kind: Kind): readonly Pressed[] {
    const beginning = `${kind}_`;
    const end = CustomerAccountScope.scopedKey('', this.visit.scopeId);
    const keys = this.store.keys().filter((key) => key.startsWith(beginning) && key.endsWith(end));
    return keys.flatMap((key) => {
      const what = this.read(key);
      const id = key.slice(beginning.length, -end.length);
      return what ? { kind, id, pressedAt: readInt(what.pressedAt) ?? 0, what } : [];
    });
  }

  private read(key: PlainKey): Record<string, unknown> | null {
    return readObject(readJson(this.store.getStringValue(key)));
  }

  private keyOf(kind: Kind, id: string): PlainKey {
    return CustomerAccountScope.scopedKey(`${kind}_${id}`, this.visit.scopeId);
  }
}

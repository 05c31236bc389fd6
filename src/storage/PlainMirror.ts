import { Subject } from 'rxjs';
import { readList, readObject } from '../host/readers.ts';
import { answer, readFrom, type SettingsDatabase, write } from './SettingsDatabase.ts';
import type { PlainEntry, PlainStore } from './SharedPrefsStorageService.ts';

/** The plain settings in memory, in step with the disk: the phone's unseen page and the service worker write there too. */
export class PlainMirror implements PlainStore {
  readonly changedElsewhere = new Subject<string>();
  readonly toldByOthers = new Subject<unknown>();

  private readonly database: SettingsDatabase;
  private readonly others: BroadcastChannel;
  private readonly entries = new Map<string, PlainEntry>();
  /** As last read or written. Only what is new there is taken over: what the disk had no room for stays as it is here. */
  private readonly onDisk = new Map<string, PlainEntry>();
  /** What the disk had no room for. Each reload tries again, for nobody else would write the same value twice. */
  private readonly unsaved = new Set<string>();
  /** When an entry was written here, or last asked for: an answer to an earlier question is out of date. */
  private readonly asOf = new Map<string, number>();
  private now = 0;

  constructor(database: SettingsDatabase, channelName: string) {
    this.database = database;
    database.closed.subscribe(() => void this.reload().catch(() => {}));
    this.others = new BroadcastChannel(channelName);
    this.others.onmessage = ({ data }) => {
      if (typeof data !== 'string') return this.toldByOthers.next(data);
      // Only the disk knows whose write came last. A page that can't ask it keeps what it has.
      this.lookUp(data).catch(() => {});
    };
  }

  read(key: string): PlainEntry | undefined {
    return this.entries.get(key);
  }

  keys(): string[] {
    return [...this.entries.keys()];
  }

  tellOthers(word: object): void {
    this.others.postMessage(word);
  }

  write(key: string, entry: PlainEntry): Promise<void> {
    this.take(key, entry, ++this.now);
    return this.save(key);
  }

  remove(key: string): Promise<void> {
    this.take(key, undefined, ++this.now);
    return this.save(key);
  }

  async reload(): Promise<void> {
    const asked = ++this.now;
    const stored = await this.database.use(async ({ db }) => {
      const store = readFrom(db, 'plain');
      const [keys, values] = await Promise.all([answer(store.getAllKeys()), answer(store.getAll())]);
      return new Map(keys.map((key, index) => [String(key), readEntry(values[index])]));
    });
    const keys = [...new Set([...this.onDisk.keys(), ...stored.keys()])];
    this.tell(keys.filter((key) => this.find(key, stored.get(key), asked)));
    for (const key of this.unsaved) this.save(key).catch(() => {});
  }

  private async lookUp(key: string): Promise<void> {
    const asked = ++this.now;
    const stored = await this.database.use(({ db }) => answer<unknown>(readFrom(db, 'plain').get(key)));
    if (this.find(key, readEntry(stored), asked)) this.tell([key]);
  }

  /** Whether what lies on the disk makes the entry another one. */
  private find(key: string, stored: PlainEntry | undefined, asOf: number): boolean {
    return put(this.onDisk, key, stored) && this.take(key, stored, asOf);
  }

  /** Whether the entry is another one now. */
  private take(key: string, entry: PlainEntry | undefined, asOf: number): boolean {
    if ((this.asOf.get(key) ?? 0) > asOf) return false;
    this.asOf.set(key, asOf);
    this.unsaved.delete(key);
    return put(this.entries, key, entry);
  }

  private tell(keys: readonly string[]): void {
    for (const key of keys) this.changedElsewhere.next(key);
  }

  private async save(key: string): Promise<void> {
    const entry = this.entries.get(key);
    const saved = this.database.use(({ db }) => write(db, 'plain', key, entry));
    // At once, since a page that is closing won't hear that its write is done; and then for who looked too early.
    this.others.postMessage(key);
    try {
      await saved;
    } catch (error) {
      this.unsaved.add(key);
      throw error;
    }
    this.unsaved.delete(key);
    put(this.onDisk, key, entry);
    this.others.postMessage(key);
  }
}

/** Whether another one stood there. */
function put(entries: Map<string, PlainEntry>, key: string, entry: PlainEntry | undefined): boolean {
  const before = entries.get(key);
  if (entry) entries.set(key, entry);
  else entries.delete(key);
  return before?.type !== entry?.type || textOf(before) !== textOf(entry);
}

/** To compare values by. A long text is one already. */
function textOf(entry: PlainEntry | undefined): string | undefined {
  return typeof entry?.value === 'string' ? entry.value : JSON.stringify(entry?.value);
}

function readEntry(stored: unknown): PlainEntry | undefined {
  const { type, value } = readObject(stored) ?? {};
  if (type === 'string' && typeof value === 'string') return { type, value };
  if (type === 'bool' && typeof value === 'boolean') return { type, value };
  if ((type === 'int' || type === 'double') && typeof value === 'number') return { type, value };
  if (type === 'strings') return { type, value: readList(value).filter((text) => typeof text === 'string') };
  return undefined;
}

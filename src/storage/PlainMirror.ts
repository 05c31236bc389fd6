import { Subject } from 'rxjs';
import { readList, readObject } from '../host/readers.ts';
import { answer, readAll, readFrom, type SettingsDatabase, write } from './SettingsDatabase.ts';
import type { PlainEntry, PlainStore } from './SharedPrefsStorageService.ts';

/** The plain settings in memory, in step with the disk: the phone's unseen page and the service worker write there too. */
export class PlainMirror implements PlainStore {
  readonly changedElsewhere = new Subject<string>();
  readonly toldByOthers = new Subject<unknown>();

  private readonly database: SettingsDatabase;
  private readonly others: BroadcastChannel;
  private readonly entries = new Map<string, PlainEntry>();
  /** As last read or written. Only what is new there is taken over: what the disk has refused stays as it is here. */
  private readonly onDisk = new Map<string, PlainEntry>();
  /** When an entry was written here, or last asked for: an answer to an earlier question is out of date. */
  private readonly asOf = new Map<string, number>();
  private now = 0;
  /** What is written in the same moment comes onto the disk together, or not at all. */
  private together: { readonly keys: Set<string>; readonly saved: Promise<void> } | null = null;

  constructor(database: SettingsDatabase, channelName: string) {
    this.database = database;
    database.closed.subscribe(() => void this.reload());
    this.others = new BroadcastChannel(channelName);
    this.others.onmessage = ({ data }) => {
      if (typeof data !== 'string') return this.toldByOthers.next(data);
      // Only the disk knows whose write came last.
      void database.ask((db) => this.lookUp(db, data), nothing);
    };
  }

  /** Fails where the disk can't be read. */
  load(): Promise<void> {
    return this.database.use((db) => this.readAnew(db));
  }

  putBack(db: IDBDatabase): Promise<void> {
    return write(db, 'plain', this.entries);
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

  isKept(key: string): boolean {
    return !this.database.hasRefused(key);
  }

  reload(): Promise<void> {
    return this.database.ask((db) => this.readAnew(db), nothing);
  }

  private async readAnew(db: IDBDatabase): Promise<void> {
    const asked = ++this.now;
    const stored = await readAll(db, 'plain');
    const keys = [...new Set([...this.onDisk.keys(), ...stored.keys()])];
    this.tell(keys.filter((key) => this.find(key, stored.get(key), asked)));
  }

  private async lookUp(db: IDBDatabase, key: string): Promise<void> {
    const asked = ++this.now;
    const stored: unknown = await answer(readFrom(db, 'plain').get(key));
    if (this.find(key, stored, asked)) this.tell([key]);
  }

  /** Takes over what is new on the disk. True if that changes the entry. */
  private find(key: string, stored: unknown, asOf: number): boolean {
    const entry = readEntry(stored);
    return put(this.onDisk, key, entry) && this.take(key, entry, asOf);
  }

  /** True if that changes the entry. */
  private take(key: string, entry: PlainEntry | undefined, asOf: number): boolean {
    if ((this.asOf.get(key) ?? 0) > asOf) return false;
    this.asOf.set(key, asOf);
    return put(this.entries, key, entry);
  }

  private tell(keys: readonly string[]): void {
    for (const key of keys) this.changedElsewhere.next(key);
  }

  private save(key: string): Promise<void> {
    // Also at once, since a page that is closing won't hear that its write is done.
    this.others.postMessage(key);
    const { together } = this;
    if (together) {
      together.keys.add(key);
      return together.saved;
    }
    const keys = new Set([key]);
    const saved = Promise.resolve().then(() => {
      this.together = null;
      // Whoever has asked the disk meanwhile hears of what lay there before.
      const now = ++this.now;
      for (const one of keys) this.asOf.set(one, now);
      return this.saveTogether([...keys]);
    });
    this.together = { keys, saved };
    return saved;
  }

  private saveTogether(keys: readonly string[]): Promise<void> {
    const now = () => new Map(keys.map((key) => [key, this.entries.get(key)]));
    const work = async (db: IDBDatabase, again: boolean) => {
      if (again) await Promise.all(keys.map((key) => this.lookUp(db, key)));
      const entries = now();
      await write(db, 'plain', entries);
      for (const [key, entry] of entries) {
        put(this.onDisk, key, entry);
        this.others.postMessage(key);
      }
    };
    return this.database.store(keys, work, [...now().values()].map(textOf).join().length);
  }
}

const nothing = () => {};

/** True if that changes the entry. */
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

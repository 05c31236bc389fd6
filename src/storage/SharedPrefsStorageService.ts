import type { Observable } from 'rxjs';
import { appLifecycle } from '../host/appLifecycle.ts';
import { getIt } from '../services.ts';
import type { PlainKey, SecretKey } from './StoredKey.ts';

/**
 * A number remembers whether it was written as an integer or as a double, because the store keeps the two
 * apart while JavaScript does not.
 */
export type PlainEntry =
  | { type: 'string'; value: string }
  | { type: 'bool'; value: boolean }
  | { type: 'int'; value: number }
  | { type: 'double'; value: number }
  | { type: 'strings'; value: string[] };

/**
 * Plain settings: read from memory, written through to the disk, which the phone's unseen page and the service worker
 * share. Once the store is open, nothing here fails or waits long, whatever the disk does.
 */
export interface PlainStore {
  read(key: string): PlainEntry | undefined;
  keys(): string[];
  write(key: string, entry: PlainEntry): Promise<void>;
  remove(key: string): Promise<void>;
  /** False once the disk has refused it, until there is room. */
  isKept(key: string): boolean;
  /** Takes over what another page or worker wrote. */
  reload(): Promise<void>;
  /** The keys whose values another page or worker has changed. */
  readonly changedElsewhere: Observable<string>;
  /** A word that is stored nowhere. It arrives before the news of what is written after it. */
  tellOthers(word: object): void;
  readonly toldByOthers: Observable<unknown>;
}

/**
 * Secrets: enciphered where they lie, never read into the plain store. What is done with one key takes effect
 * in the order of the calls. As with the settings, nothing fails: what is known serves.
 */
export interface SecureStore {
  /** `patience`: for how many milliseconds the disk is waited for. Usually it is a second. */
  read(key: string, patience?: number): Promise<string | null>;
  keys(): Promise<string[]>;
  write(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
  /** Whether it is on the disk by now. */
  isKept(key: string): boolean;
}

export interface StorageBackends {
  plain: PlainStore;
  secure: SecureStore;
}

/** A renewal with an older session would sign them out, so it waits for a slow disk. */
const patienceForTheNewest = 10_000;

/** Another page or worker may renew the session, so these are read from the disk each time. */
const tokenKeys: ReadonlySet<SecretKey> = new Set([
  'api_token',
  'api_refresh_token',
  'api_token_expires_at',
  'api_token_type',
]);

/**
 * The one door through which the app keeps small values on the device. They hold from the moment they are written, and no
 * write fails: the disk follows in its own time. Waiting for a write only keeps the order between pages. What a page writes as
 * it closes may be dropped: where another write is under way, the browser ends with the page whatever waits behind that.
 */
export class SharedPrefsStorageService {
  private backends: StorageBackends | undefined;
  private opening: Promise<StorageBackends> | undefined;
  /** Null marks a key that is known to be absent. */
  private readonly secureCache = new Map<SecretKey, string | null>();
  /** The latest of each key. */
  private readonly secureWrites = new Map<SecretKey, Promise<void>>();
  private readonly openBackends: () => Promise<StorageBackends>;

  constructor(openBackends: () => Promise<StorageBackends>) {
    this.openBackends = openBackends;
  }

  async init(): Promise<this> {
    const backends = await this.open();
    if (this.backends) throw new Error('The settings store is open already.');
    this.backends = backends;
    return this;
  }

  getStringValue(key: PlainKey): string | null {
    const entry = this.plain.read(key);
    return entry?.type === 'string' ? entry.value : null;
  }

  getBoolValue(key: PlainKey, defaultValue = false): boolean {
    const entry = this.plain.read(key);
    return entry?.type === 'bool' ? entry.value : defaultValue;
  }

  getIntValue(key: PlainKey, defaultValue = 0): number {
    const entry = this.plain.read(key);
    return entry?.type === 'int' ? entry.value : defaultValue;
  }

  getDoubleValue(key: PlainKey, defaultValue = 0): number {
    const entry = this.plain.read(key);
    return entry?.type === 'double' ? entry.value : defaultValue;
  }

  getStringListValue(key: PlainKey): string[] {
    const entry = this.plain.read(key);
    return entry?.type === 'strings' ? [...entry.value] : [];
  }

  hasKey(key: PlainKey): boolean {
    return this.plain.read(key) !== undefined;
  }

  /** An earlier version may have left others, so callers look for their own. */
  keys(): PlainKey[] {
    return this.plain.keys() as PlainKey[];
  }

  setStringValue(key: PlainKey, value: string): Promise<void> {
    return this.write(key, { type: 'string', value });
  }

  setBoolValue(key: PlainKey, value: boolean): Promise<void> {
    return this.write(key, { type: 'bool', value });
  }

  setIntValue(key: PlainKey, value: number): Promise<void> {
    return this.write(key, { type: 'int', value });
  }

  setDoubleValue(key: PlainKey, value: number): Promise<void> {
    return this.write(key, { type: 'double', value });
  }

  setStringList(key: PlainKey, value: readonly string[]): Promise<void> {
    return this.write(key, { type: 'strings', value: [...value] });
  }

  removeKey(key: PlainKey): Promise<void> {
    return this.plain.remove(key);
  }

  removeKeys(keys: readonly PlainKey[]): Promise<unknown> {
    return Promise.all(keys.map((key) => this.removeKey(key)));
  }

  /** For whoever has just written it, and would tell the person that it lasts only as long as the app is open. */
  isKept(key: PlainKey): boolean {
    return this.plain.isKept(key);
  }

  /** To see what another page wrote a moment ago, reload before you read. */
  async reload(): Promise<void> {
    await this.backends?.plain.reload();
  }

  /** What the phone's unseen page has written, too: whether something is news is no question for this store. */
  get changedElsewhere(): Observable<PlainKey> {
    return this.plain.changedElsewhere as Observable<PlainKey>;
  }

  /** The app and the phone's unseen page, when one must know of the other at once. Nothing of it is stored. */
  tellOthers(word: object): void {
    this.plain.tellOthers(word);
  }

  get toldByOthers(): Observable<unknown> {
    return this.plain.toldByOthers;
  }

  /** Also those that are still on their way to the disk. */
  async secureKeys(): Promise<SecretKey[]> {
    const stored = (await (await this.open()).secure.keys()) as SecretKey[];
    const written = [...this.secureCache].flatMap(([key, value]) => (value === null ? [] : key));
    return [...new Set([...stored, ...written])];
  }

  async getSecureStringValue(key: SecretKey): Promise<string | null> {
    // A page that is being closed hears no more from the disk, and its last words need the session.
    const canWait = appLifecycle.value !== 'detached';
    if (tokenKeys.has(key) && canWait) return this.readSecure(key);
    const cached = this.secureCache.get(key);
    return cached === undefined ? this.readSecure(key) : cached;
  }

  /** For what an older value would spoil: a session that is renewed with one that has served already is over. */
  getSecureStringValueFresh(key: SecretKey): Promise<string | null> {
    return this.readSecure(key, patienceForTheNewest);
  }

  private async readSecure(key: SecretKey, patience?: number): Promise<string | null> {
    let latest = this.secureWrites.get(key);
    const value = await (await this.open()).secure.read(key, patience);
    if (this.secureWrites.get(key) === latest) {
      this.secureCache.set(key, value);
      return value;
    }
    // What was written while we read is newer than what we read.
    do {
      latest = this.secureWrites.get(key);
      await latest;
    } while (this.secureWrites.get(key) !== latest);
    return this.secureCache.get(key) ?? null;
  }

  /**
   * A session serves only once it is stored. With its first use the server forgets the one before it, and a page that is
   * closed just then would leave nothing but that behind.
   */
  setSecureStringValue(key: SecretKey, value: string): Promise<void> {
    if (!tokenKeys.has(key)) this.secureCache.set(key, value);
    const written = this.open().then(async ({ secure }) => {
      await secure.write(key, value);
      if (this.secureWrites.get(key) === written) this.secureCache.set(key, value);
    });
    this.secureWrites.set(key, written);
    return written;
  }

  removeSecureKey(key: SecretKey): Promise<void> {
    this.secureCache.set(key, null);
    const removed = this.open().then(({ secure }) => secure.remove(key));
    this.secureWrites.set(key, removed);
    return removed;
  }

  /** The session token for headers that must be built at once; null until it has been read. */
  secureValueAlreadyRead(): string | null {
    return this.secureCache.get('api_token') ?? null;
  }

  private get plain(): PlainStore {
    if (!this.backends) throw new Error('The settings store is not open yet.');
    return this.backends.plain;
  }

  private write(key: PlainKey, entry: PlainEntry): Promise<void> {
    return this.plain.write(key, entry);
  }

  /** Secrets can be read before `init`; both then share what was opened first. */
  private open(): Promise<StorageBackends> {
    this.opening ??= this.openBackends().catch((error) => {
      this.opening = undefined;
      throw error;
    });
    return this.opening;
  }
}

/** For screens and services that are not handed the store. */
export const prefs = (): SharedPrefsStorageService => getIt.get(SharedPrefsStorageService);

import { getIt } from '../services.ts';

export type PlainValue = string | boolean | number | string[];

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

/** Plain settings: read from memory, written through to the disk and to the app's other windows. */
export interface PlainStore {
  read(key: string): PlainEntry | undefined;
  write(key: string, entry: PlainEntry): Promise<void>;
  remove(key: string): Promise<void>;
  /** Takes over what other windows and workers wrote. */
  reload(): Promise<void>;
}

/** Secrets: enciphered where they lie, never read into the plain store. */
export interface SecureStore {
  read(key: string): Promise<string | null>;
  write(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}

export interface StorageBackends {
  plain: PlainStore;
  secure: SecureStore;
}

const tokenKeys: ReadonlySet<string> = new Set([
  'api_token',
  'api_refresh_token',
  'api_token_expires_at',
  'api_token_type',
]);

/** The one door through which the app keeps small values on the device. */
export class SharedPrefsStorageService {
  private backends: StorageBackends | undefined;
  private readonly secureCache = new Map<string, string | null>();
  private readonly open: () => Promise<StorageBackends>;
  private readonly readTokensFresh: boolean;

  /** Whoever runs beside the app, a worker or a second window, reads the session tokens fresh. */
  constructor(open: () => Promise<StorageBackends>, readTokensFresh = false) {
    this.open = open;
    this.readTokensFresh = readTokensFresh;
  }

  async init(): Promise<this> {
    if (this.backends) throw new Error('The settings store is open already.');
    this.backends = await this.open();
    return this;
  }

  getStringValue(key: string): string | null {
    const entry = this.plain.read(key);
    return entry?.type === 'string' ? entry.value : null;
  }

  getBoolValue(key: string, defaultValue = false): boolean {
    const entry = this.plain.read(key);
    return entry?.type === 'bool' ? entry.value : defaultValue;
  }

  getIntValue(key: string, defaultValue = 0): number {
    const entry = this.plain.read(key);
    return entry?.type === 'int' ? entry.value : defaultValue;
  }

  getDoubleValue(key: string, defaultValue = 0): number {
    const entry = this.plain.read(key);
    return entry?.type === 'double' ? entry.value : defaultValue;
  }

  getStringListValue(key: string): string[] {
    const entry = this.plain.read(key);
    return entry?.type === 'strings' ? [...entry.value] : [];
  }

  hasKey(key: string): boolean {
    return this.plain.read(key) !== undefined;
  }

  setStringValue(key: string, value: string): Promise<void> {
    return this.plain.write(key, { type: 'string', value });
  }

  setBoolValue(key: string, value: boolean): Promise<void> {
    return this.plain.write(key, { type: 'bool', value });
  }

  setIntValue(key: string, value: number): Promise<void> {
    return this.plain.write(key, { type: 'int', value });
  }

  setDoubleValue(key: string, value: number): Promise<void> {
    return this.plain.write(key, { type: 'double', value });
  }

  setStringList(key: string, value: readonly string[]): Promise<void> {
    return this.plain.write(key, { type: 'strings', value: [...value] });
  }

  removeKey(key: string): Promise<void> {
    return this.plain.remove(key);
  }

  /** Whoever must see what another window wrote a moment ago reloads before it reads. */
  reload(): Promise<void> {
    return this.plain.reload();
  }

  async getSecureStringValue(key: string): Promise<string | null> {
    if (this.readTokensFresh && tokenKeys.has(key)) return this.getSecureStringValueFresh(key);
    const cached = this.secureCache.get(key);
    return cached === undefined ? this.getSecureStringValueFresh(key) : cached;
  }

  async getSecureStringValueFresh(key: string): Promise<string | null> {
    const value = await (await this.secure()).read(key);
    this.secureCache.set(key, value);
    return value;
  }

  async setSecureStringValue(key: string, value: string): Promise<void> {
    this.secureCache.set(key, value);
    await (await this.secure()).write(key, value);
  }

  async removeSecureKey(key: string): Promise<void> {
    this.secureCache.set(key, null);
    await (await this.secure()).remove(key);
  }

  /** The session token for headers that must be built at once; null until somebody has read it. */
  secureValueAlreadyRead(): string | null {
    return this.secureCache.get('api_token') ?? null;
  }

  private get plain(): PlainStore {
    if (!this.backends) throw new Error('The settings store is not open yet.');
    return this.backends.plain;
  }

  private async secure(): Promise<SecureStore> {
    return (this.backends ?? (await this.open())).secure;
  }
}

declare module '../services.ts' {
  interface ServiceTypes {
    SharedPrefsStorageService: SharedPrefsStorageService;
  }
}

/** For screens and services that are not handed the store. */
export const prefs = (): SharedPrefsStorageService => getIt.get('SharedPrefsStorageService');

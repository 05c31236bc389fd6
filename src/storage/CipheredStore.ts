import { answer, change, readAll, readFrom, type SettingsDatabase, write } from './SettingsDatabase.ts';
import type { SecureStore } from './SharedPrefsStorageService.ts';
import { whatIsKnown } from './whatIsKnown.ts';
import { inTurn } from './withLock.ts';

const ivLength = 12;
const keyName = 'secure_values';

/**
 * Secrets as AES-GCM text on the disk. What is done with one key happens in the order of the calls, although
 * enciphering takes its time.
 */
export class CipheredStore implements SecureStore {
  private readonly database: SettingsDatabase;
  /** As last read or written, still enciphered. It serves while the disk can't be read. */
  private readonly onDisk = new Map<string, unknown>();
  /** What the disk has yet to take; null for a removal. A value counts as long as nothing newer lies there. */
  private readonly onItsWay = new Map<string, string | null>();
  /** Lies in the same database, and no script can take it out of the browser. */
  private cipherKey: CryptoKey | null = null;

  constructor(database: SettingsDatabase) {
    this.database = database;
  }

  /** Fails where the disk can't be read. */
  load(): Promise<void> {
    return this.database.use(async (db) => {
      const [stored, key] = await Promise.all([readAll(db, 'secure'), storedKey(db)]);
      for (const [name, value] of stored) this.onDisk.set(name, value);
      this.cipherKey = key;
    });
  }

  async putBack(db: IDBDatabase): Promise<void> {
    if (this.cipherKey) await write(db, 'keys', new Map([[keyName, this.cipherKey]]));
    await write(db, 'secure', this.onDisk);
  }

  forget(): void {
    this.onDisk.clear();
    this.cipherKey = null;
  }

  read(key: string, patience?: number): Promise<string | null> {
    const before = this.onItsWay.get(key);
    return this.database.ask(
      (db) => inTurn(turnOf(key), () => this.lookUp(db, key, before)),
      () => this.known(key),
      patience,
    );
  }

  async keys(): Promise<string[]> {
    const stored = await this.database.ask(
      async (db) => (await answer(readFrom(db, 'secure').getAllKeys())).map(String),
      () => [...this.onDisk.keys()],
    );
    const isThere = (key: string) => this.onItsWay.get(key) !== null;
    return [...new Set([...stored, ...this.onItsWay.keys()])].filter(isThere);
  }

  write(key: string, value: string): Promise<void> {
    return this.save(key, value);
  }

  remove(key: string): Promise<void> {
    return this.save(key, null);
  }

  isKept(key: string): boolean {
    return !this.onItsWay.has(key);
  }

  /** `before` was on its way to the disk when this was asked for. */
  private async lookUp(db: IDBDatabase, key: string, before?: string | null): Promise<string | null> {
    const [stored, cipherKey] = await Promise.all([
      answer<unknown>(readFrom(db, 'secure').get(key)),
      storedKey(db),
    ]);
    this.cipherKey = cipherKey ?? this.cipherKey;
    const known = this.onDisk.get(key);
    const isNews = String(stored) !== String(known);
    this.note(key, stored);
    const waits = this.onItsWay.get(key);
    // What waits in memory counts if it is a removal (a worker may have renewed a session that is over), if it was written
    // after this was asked for, or if the disk has nothing new. Otherwise another page has stored something since, and the
    // disk counts.
    const counts = waits === null || waits !== before || !isNews;
    if (waits !== undefined && counts) return waits;
    this.onItsWay.delete(key);
    const value = stored !== undefined && cipherKey ? await decipher(cipherKey, key, stored) : null;
    if (value !== null) return value;
    if (isNews && known !== undefined && (await whatIsKnown.isNeeded())) {
      this.note(key, known);
      await this.putBack(db);
      return this.known(key);
    }
    if (stored !== undefined) await removeDamaged(db, key, stored);
    return null;
  }

  private async known(key: string): Promise<string | null> {
    const waits = this.onItsWay.get(key);
    if (waits !== undefined) return waits;
    const stored = this.onDisk.get(key);
    return stored && this.cipherKey ? decipher(this.cipherKey, key, stored) : null;
  }

  private save(key: string, value: string | null): Promise<void> {
    this.onItsWay.set(key, value);
    const work = async (db: IDBDatabase, again: boolean, before?: string | null) => {
      if (again) await this.lookUp(db, key, before);
      const latest = this.onItsWay.get(key);
      if (latest === undefined) return;
      const sealed = latest === null ? undefined : await this.encipher(db, key, latest);
      await write(db, 'secure', new Map([[key, sealed]]));
      this.note(key, sealed);
      if (this.onItsWay.get(key) === latest) this.onItsWay.delete(key);
    };
    const inItsTurn = (db: IDBDatabase, again: boolean) => {
      const before = this.onItsWay.get(key);
      return inTurn(turnOf(key), () => work(db, again, before));
    };
    return this.database.store([turnOf(key)], inItsTurn, value?.length ?? 0);
  }

  private async encipher(db: IDBDatabase, key: string, value: string): Promise<unknown> {
    this.cipherKey = await sharedKey(db);
    return encipher(this.cipherKey, key, value);
  }

  private note(key: string, stored: unknown): void {
    if (stored === undefined) this.onDisk.delete(key);
    else this.onDisk.set(key, stored);
  }
}

const turnOf = (key: string) => `secure value ${key}`;

/** The key's name is bound in, so that a value only opens in its own place. */
function cipher(key: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: 'AES-GCM', iv, additionalData: new TextEncoder().encode(key) };
}

async function encipher(cipherKey: CryptoKey, key: string, value: string): Promise<Uint8Array> {
  const iv = crypto.getRandomValues(new Uint8Array(ivLength));
  const text = await crypto.subtle.encrypt(cipher(key, iv), cipherKey, new TextEncoder().encode(value));
  const sealed = new Uint8Array(ivLength + text.byteLength);
  sealed.set(iv);
  sealed.set(new Uint8Array(text), ivLength);
  return sealed;
}

async function storedKey(db: IDBDatabase): Promise<CryptoKey | null> {
  const key: unknown = await answer(readFrom(db, 'keys').get(keyName));
  return key instanceof CryptoKey ? key : null;
}

/** It is stored before anything is enciphered with it: another page may be starting for the first time, too. */
async function sharedKey(db: IDBDatabase): Promise<CryptoKey> {
  const existing = await storedKey(db);
  if (existing) return existing;
  let key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  await change(db, 'keys', (store) => {
    // The first key stored counts for all.
    const first: IDBRequest<unknown> = store.get(keyName);
    first.onsuccess = () => {
      if (first.result instanceof CryptoKey) key = first.result;
      else store.put(key, keyName);
    };
  });
  return key;
}

/** Null for a damaged value. */
async function decipher(cipherKey: CryptoKey, key: string, stored: unknown): Promise<string | null> {
  if (!(stored instanceof Uint8Array)) return null;
  const sealed = new Uint8Array(stored);
  try {
    const text = await crypto.subtle.decrypt(
      cipher(key, sealed.subarray(0, ivLength)),
      cipherKey,
      sealed.subarray(ivLength),
    );
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(text);
  } catch (error) {
    if (error instanceof DOMException && error.name === 'OperationError') return null;
    throw error;
  }
}

/** Unless another page has put a good value in its place meanwhile. */
function removeDamaged(db: IDBDatabase, key: string, damaged: unknown): Promise<void> {
  return change(db, 'secure', (store) => {
    const present: IDBRequest<unknown> = store.get(key);
    present.onsuccess = () => {
      if (String(present.result) === String(damaged)) store.delete(key);
    };
  });
}

import {
  answer,
  type Connection,
  change,
  readFrom,
  type SettingsDatabase,
  write,
} from './SettingsDatabase.ts';
import type { SecureStore } from './SharedPrefsStorageService.ts';
import { inTurn } from './withLock.ts';

const ivLength = 12;

/**
 * Secrets as AES-GCM text on the disk. What is done with one key happens in the order of the calls, although
 * enciphering takes its time.
 */
export class CipheredStore implements SecureStore {
  private readonly database: SettingsDatabase;
  /** What the disk had no room for. It counts as long as what lay there instead still does. */
  private readonly unsaved = new Map<string, { readonly value: string; readonly over: string }>();

  constructor(database: SettingsDatabase) {
    this.database = database;
  }

  read(key: string): Promise<string | null> {
    return inTurn(turnOf(key), () =>
      this.database.use(async ({ db, cipherKey }) => {
        const stored: unknown = await answer(readFrom(db, 'secure').get(key));
        const unsaved = this.unsaved.get(key);
        if (unsaved?.over === String(stored)) {
          // There may be room by now.
          await this.save({ db, cipherKey }, key, unsaved.value).catch(() => {});
          return unsaved.value;
        }
        if (stored === undefined) return null;
        const value = await decipher(cipherKey, key, stored);
        if (value === null) await removeDamaged(db, key, stored);
        return value;
      }),
    );
  }

  keys(): Promise<string[]> {
    return this.database.use(async ({ db }) =>
      (await answer(readFrom(db, 'secure').getAllKeys())).map(String),
    );
  }

  write(key: string, value: string): Promise<void> {
    return inTurn(turnOf(key), () => this.database.use((connection) => this.save(connection, key, value)));
  }

  remove(key: string): Promise<void> {
    return inTurn(turnOf(key), () => {
      this.unsaved.delete(key);
      return this.database.use(({ db }) => write(db, 'secure', key, undefined));
    });
  }

  private async save({ db, cipherKey }: Connection, key: string, value: string): Promise<void> {
    const sealed = await encipher(cipherKey, key, value);
    try {
      await write(db, 'secure', key, sealed);
      this.unsaved.delete(key);
    } catch (error) {
      const over = String(await answer(readFrom(db, 'secure').get(key)));
      this.unsaved.set(key, { value, over });
      throw error;
    }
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

import { Subject } from 'rxjs';
import { atMost } from '../host/atMost.ts';

export interface Connection {
  db: IDBDatabase;
  /** Lies in the same database, and no script can take it out of the browser. */
  cipherKey: CryptoKey;
}

type StoreName = 'plain' | 'secure' | 'keys';

const storeNames: readonly StoreName[] = ['plain', 'secure', 'keys'];
const keyName = 'secure_values';
/** The first opening has the start-up's own limit. */
const reopeningTakesAtMost = 10_000;

/**
 * The browser may close the database under us at any time, for one when somebody clears the site's data. The
 * next use then opens it anew.
 */
export class SettingsDatabase {
  /** Says that the browser has closed it. What was stored may be gone. */
  readonly closed = new Subject<void>();
  private readonly name: string;
  private connection: Connection | undefined;
  private opening: Promise<Connection> | undefined;

  constructor(name: string) {
    this.name = name;
  }

  open(): Promise<Connection> {
    this.opening ??= connect(this.name)
      .then((connection) => {
        this.connection = connection;
        connection.db.onclose = () => this.closed.next();
        return connection;
      })
      .finally(() => {
        this.opening = undefined;
      });
    return this.opening;
  }

  /** On an open connection the work begins before this returns: a page that is closing has no later. */
  async use<T>(work: (connection: Connection) => Promise<T>): Promise<T> {
    const connection = this.connection ?? (await inTime(this.open()));
    try {
      return await work(connection);
    } catch (error) {
      if (!isClosed(connection.db)) throw error;
      if (this.connection === connection) this.connection = undefined;
      return work(this.connection ?? (await inTime(this.open())));
    }
  }
}

export function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

export function readFrom(db: IDBDatabase, name: StoreName): IDBObjectStore {
  return db.transaction(name).objectStore(name);
}

/** Done when the change is on the disk itself, not only on its way there. */
export function change(
  db: IDBDatabase,
  name: StoreName,
  work: (store: IDBObjectStore) => void,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(name, 'readwrite', { durability: 'strict' });
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('The browser gave up a write.'));
    work(transaction.objectStore(name));
  });
}

/** Stores a value, or removes what stands there when it is undefined. */
export function write(db: IDBDatabase, name: StoreName, key: string, value: unknown): Promise<void> {
  return change(db, name, (store) => {
    if (value === undefined) store.delete(key);
    else store.put(value, key);
    // Otherwise the browser asks the page once more before it commits, and drops the write of a closed one.
    store.transaction.commit();
  });
}

async function connect(name: string): Promise<Connection> {
  const db = await openDatabase(name);
  return { db, cipherKey: await sharedKey(db) };
}

function openDatabase(name: string): Promise<IDBDatabase> {
  const request = indexedDB.open(name, 1);
  request.onupgradeneeded = () => {
    for (const store of storeNames) request.result.createObjectStore(store);
  };
  return answer(request).then((db) => {
    // Deleting the database waits until every page has let go of it.
    db.onversionchange = () => db.close();
    return db;
  });
}

async function sharedKey(db: IDBDatabase): Promise<CryptoKey> {
  const existing: unknown = await answer(readFrom(db, 'keys').get(keyName));
  if (existing instanceof CryptoKey) return existing;

  let key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  await change(db, 'keys', (store) => {
    // Another page may be starting for the first time too: the first key stored counts for all.
    const first: IDBRequest<unknown> = store.get(keyName);
    first.onsuccess = () => {
      if (first.result instanceof CryptoKey) key = first.result;
      else store.put(key, keyName);
    };
  });
  return key;
}

function isClosed(db: IDBDatabase): boolean {
  try {
    db.transaction('plain');
    return false;
  } catch {
    return true;
  }
}

async function inTime<T>(opening: Promise<T>): Promise<T> {
  const opened = await atMost(reopeningTakesAtMost, opening, null);
  if (opened === null) throw new Error('The browser does not open its database.');
  return opened;
}

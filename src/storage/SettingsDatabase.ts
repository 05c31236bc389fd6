import { Subject } from 'rxjs';
import { atMost } from '../host/atMost.ts';
import { Reserve } from './Reserve.ts';

type StoreName = 'plain' | 'secure' | 'keys';
type Work<T> = (db: IDBDatabase) => Promise<T>;
/** `again` says that the disk has refused it before, so that another page may have written since. */
type Write = (db: IDBDatabase, again: boolean) => Promise<void>;

interface Refused {
  /** The names of what it stores. */
  readonly what: readonly string[];
  readonly write: Write;
  readonly size: number;
}

const storeNames: readonly StoreName[] = ['plain', 'secure', 'keys'];
/** Nobody waits longer for a disk that hangs. What they wrote is stored later. */
const usualPatience = 1_000;
const firstTriedAgainAfter = 300;
const triedAgainAtLeastEvery = 60_000;

/**
 * The browser may close the database under us at any time: when somebody clears the site's data, and on a full disk with
 * the first write that it refuses. The next use then opens it anew.
 */
export class SettingsDatabase {
  /** Says that the browser has closed it. What was stored may be gone. */
  readonly closed = new Subject<void>();
  /** What was stored is gone, and a new database opens in its place: called before anybody can use that. */
  wasCleared: Work<void> = async () => {};
  private readonly name: string;
  private connection: IDBDatabase | undefined;
  private opening: Promise<IDBDatabase> | undefined;
  private readonly refused = new Map<string, Refused>();
  private triedAgainAfter = firstTriedAgainAfter;
  private nextTry: ReturnType<typeof setTimeout> | undefined;
  /** When the oldest question began that the disk has yet to answer, once somebody has waited in vain. */
  private lateSince: number | undefined;
  private hasBeenOpen = false;

  constructor(name: string) {
    this.name = name;
  }

  /** Waits as long as the disk takes, and fails with it. On an open connection it begins at once: a closing page has no later. */
  async use<T>(work: Work<T>): Promise<T> {
    // First, the browser may only have closed the connection. If it fails again, the disk may be full.
    for (const mend of [async () => {}, (began: number) => this.makeRoom(began)]) {
      const began = performance.now();
      try {
        return await this.attempt(work);
      } catch {
        await mend(began);
      }
    }
    return this.attempt(work);
  }

  private async makeRoom(began: number): Promise<void> {
    await Reserve.giveUp(began);
    // An opening that is under way began without that room.
    await this.opening?.catch(() => {});
  }

  /** Gives what is `known` where the disk fails or is late. */
  ask<T>(work: Work<T>, known: () => T | Promise<T>, patience = usualPatience): Promise<T> {
    return this.inTime(this.use(work), known, patience);
  }

  /** Never fails: what the disk refuses is stored when it takes something again. `write` looks for itself what that is by then. */
  store(what: readonly string[], write: Write, size: number, again = false): Promise<void> {
    const storing = this.use((db) => write(db, again)).then(
      () => this.storeWhatWasRefused(),
      () => {
        this.refused.set(what.join(), { what, write, size });
        this.tryAgainLater(again);
      },
    );
    return this.inTime(storing, () => {}, usualPatience);
  }

  hasRefused(what: string): boolean {
    return [...this.refused.values()].some((one) => one.what.includes(what));
  }

  /**
   * Refused writes go with the next one, but none may follow. The first try on a full disk may only have come too early for
   * the room that it has set free. Later ones are rare: each costs the connection.
   */
  private tryAgainLater(again: boolean): void {
    if (!again) {
      clearTimeout(this.nextTry);
      this.nextTry = undefined;
      this.triedAgainAfter = firstTriedAgainAfter;
    }
    this.nextTry ??= setTimeout(() => {
      this.nextTry = undefined;
      this.triedAgainAfter = Math.min(2 * this.triedAgainAfter, triedAgainAtLeastEvery);
      this.storeWhatWasRefused();
    }, this.triedAgainAfter);
  }

  /** The smallest first: a session and a call for help take little room. */
  private storeWhatWasRefused(): void {
    const waiting = [...this.refused.values()].sort((one, other) => one.size - other.size);
    this.refused.clear();
    for (const { what, write, size } of waiting) void this.store(what, write, size, true);
  }

  private async attempt<T>(work: Work<T>): Promise<T> {
    const db = this.connection ?? (await this.open());
    try {
      return await work(db);
    } catch (error) {
      if (this.connection === db && isClosed(db)) this.connection = undefined;
      throw error;
    }
  }

  private open(): Promise<IDBDatabase> {
    this.opening ??= openDatabase(this.name)
      .then(async ({ db, isNew }) => {
        if (isNew && this.hasBeenOpen) await this.wasCleared(db);
        this.hasBeenOpen = true;
        db.onclose = () => {
          if (this.connection === db) this.connection = undefined;
          this.closed.next();
        };
        this.connection = db;
        return db;
      })
      .finally(() => {
        this.opening = undefined;
      });
    return this.opening;
  }

  /** Nobody waits for a disk that has been late for longer than that already. The work goes on. */
  private async inTime<T>(work: Promise<T>, otherwise: () => T | Promise<T>, patience: number): Promise<T> {
    const late = Symbol('late');
    const began = performance.now();
    const waitAtMost = Math.max(0, patience - (began - (this.lateSince ?? began)));
    const answered = work.finally(() => {
      this.lateSince = undefined;
    });
    try {
      const answer = await atMost<T, typeof late>(waitAtMost, answered, late);
      if (answer !== late) return answer;
      this.lateSince ??= began;
    } catch {
      // The disk has failed.
    }
    return otherwise();
  }
}

export function answer<T>(request: IDBRequest<T>): Promise<T> {
  return unlessItCloses(request.transaction?.db, (resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Chromium never answers what it was asked while it was about to close the database. */
function unlessItCloses<T>(
  db: IDBDatabase | undefined,
  ask: (resolve: (answer: T) => void, reject: (error: unknown) => void) => void,
): Promise<T> {
  let closes = () => {};
  return new Promise<T>((resolve, reject) => {
    closes = () => reject(new Error('The browser has closed the database.'));
    db?.addEventListener('close', closes);
    ask(resolve, reject);
  }).finally(() => db?.removeEventListener('close', closes));
}

export function readFrom(db: IDBDatabase, name: StoreName): IDBObjectStore {
  return db.transaction(name).objectStore(name);
}

export async function readAll(db: IDBDatabase, name: StoreName): Promise<Map<string, unknown>> {
  const store = readFrom(db, name);
  const [keys, values] = await Promise.all([answer(store.getAllKeys()), answer<unknown[]>(store.getAll())]);
  return new Map(keys.map((key, index) => [String(key), values[index]]));
}

/** Done when the change is on the disk itself, not only on its way there. */
export function change(
  db: IDBDatabase,
  name: StoreName,
  work: (store: IDBObjectStore) => void,
): Promise<void> {
  return unlessItCloses(db, (resolve, reject) => {
    const transaction = db.transaction(name, 'readwrite', { durability: 'strict' });
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('The browser gave up a write.'));
    work(transaction.objectStore(name));
  });
}

/** Stores the values together or not at all, and removes what stands in the place of an undefined one. */
export function write(db: IDBDatabase, name: StoreName, values: ReadonlyMap<string, unknown>): Promise<void> {
  return change(db, name, (store) => {
    for (const [key, value] of values) {
      if (value === undefined) store.delete(key);
      else store.put(value, key);
    }
    // Otherwise the browser asks the page once more before it commits, and drops the write of a closed one.
    store.transaction.commit();
  });
}

async function openDatabase(name: string): Promise<{ db: IDBDatabase; isNew: boolean }> {
  const request = indexedDB.open(name, 1);
  let isNew = false;
  request.onupgradeneeded = () => {
    isNew = true;
    for (const store of storeNames) request.result.createObjectStore(store);
  };
  const db = await answer(request);
  // Deleting the database waits until every page has let go of it.
  db.onversionchange = () => db.close();
  return { db, isNew };
}

function isClosed(db: IDBDatabase): boolean {
  try {
    db.transaction('plain');
    return false;
  } catch {
    return true;
  }
}

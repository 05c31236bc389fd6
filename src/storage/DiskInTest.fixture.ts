/*
 * Puts an in-memory IndexedDB in the browser's place and lets a test make it refuse work. The
 * constructor patches the global and the prototypes, and the patches look at isFull and largest on
 * each call, so a test can change them midway. Everything is undone when the test finishes, which
 * is why an instance has to be made inside a running test.
 */
import 'fake-indexeddb/auto';
import { IDBDatabase, IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import { onTestFinished, vi } from 'vitest';

/** For tests: the disk under the browser's database. Full, it does what Chromium was seen to do on one. */
export class DiskInTest {
  isFull = false;
  /** It may also have room for small values alone. */
  largest = Number.POSITIVE_INFINITY;
  refusals = 0;
  private hasReserve: boolean;

  constructor({ hasReserve = false } = {}) {
    this.hasReserve = hasReserve;
    const disk = this;
    vi.stubGlobal('indexedDB', new IDBFactory());
    const { open } = indexedDB;
    vi.spyOn(indexedDB, 'open').mockImplementation((...which) =>
      disk.isFull ? refused() : open.apply(indexedDB, which),
    );
    // Listeners for 'close' are collected here instead of being registered, because db.close()
    // fires no such event by itself.
    const hearOfTheClosing: (() => void)[] = [];
    vi.spyOn(IDBDatabase.prototype, 'addEventListener').mockImplementation((type, listener) => {
      if (type === 'close' && typeof listener === 'function') hearOfTheClosing.push(listener as () => void);
    });
    const closing = new Set<IDBDatabase>();
    const refuse = (begun: IDBTransaction) => {
      const { db } = begun;
      disk.refusals++;
      // Without this, a caller's commit() could complete the transaction before the abort in the
      // microtask.
      begun.commit = () => {};
      queueMicrotask(() => begun.abort());
      // What is asked between the first refusal and the closing is never answered.
      if (closing.has(db)) Object.defineProperty(begun, 'onabort', { set() {} });
      else
        setTimeout(() => {
          db.close();
          db.onclose?.(new Event('close'));
          for (const hear of hearOfTheClosing.splice(0)) hear();
        }, 5);
      // Added only after the check above, so the first refused transaction still reports its
      // abort.
      closing.add(db);
    };
    const { transaction } = IDBDatabase.prototype;
    vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (this: IDBDatabase, ...how) {
      const begun = transaction.apply(this, how);
      // Reading goes on while the disk is full.
      if (disk.isFull && how[1] === 'readwrite') refuse(begun);
      return begun;
    });
    const { put } = IDBObjectStore.prototype;
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...what) {
      const request = put.apply(this, what);
      if (JSON.stringify(what[0]).length > disk.largest) refuse(this.transaction);
      return request;
    });
    const storageBuckets = {
      keys: async () => (disk.hasReserve ? ['reserve_1'] : []),
      async delete() {
        // Deleting a bucket, whichever it is, uses up the reserve and makes room again.
        disk.hasReserve = false;
        disk.isFull = false;
      },
    };
    Object.defineProperty(navigator, 'storageBuckets', { value: storageBuckets, configurable: true });
    onTestFinished(() => {
      Reflect.deleteProperty(navigator, 'storageBuckets');
      vi.restoreAllMocks();
      vi.unstubAllGlobals();
    });
  }

  /** Nothing of this database is read or written until the returned function is called. */
  async hangs(name: string): Promise<() => void> {
    const db = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open(name);
      request.onsuccess = () => resolve(request.result);
    });
    let isOver = false;
    const store = db.transaction([...db.objectStoreNames], 'readwrite').objectStore('plain');
    // A transaction lives as long as requests follow in it, so each answer asks the next question.
    // Being readwrite over all the stores, it holds back whatever comes later; once isOver is set,
    // the chain ends and it completes.
    const stay = () => {
      if (!isOver) store.get('').onsuccess = stay;
    };
    stay();
    return () => {
      isOver = true;
    };
  }
}

function refused(): IDBOpenDBRequest {
  const error = new DOMException('Encountered full disk while opening backing store.', 'QuotaExceededError');
  const request = { error, onerror: () => {} };
  // The caller can set onerror only once it has the request, so a direct call would reach the
  // empty handler.
  setImmediate(() => request.onerror());
  return request as unknown as IDBOpenDBRequest;
}

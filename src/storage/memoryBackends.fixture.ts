/*
 * Keeps plain entries and secrets in two maps, and builds a `SharedPrefsStorageService` on them.
 * `sharedPrefs` wraps the plain half, so that its writes, removals and messages are announced
 * through subjects, while secrets change silently.
 */
import { NEVER, Subject } from 'rxjs';
import type { PlainEntry, PlainStore, StorageBackends } from './SharedPrefsStorageService.ts';
import { SharedPrefsStorageService } from './SharedPrefsStorageService.ts';
import type { PlainKey } from './StoredKey.ts';

/** Keeps everything for the life of the page only: for tests, and where the browser refuses to store. */
export function memoryBackends(): StorageBackends {
  const plain = new Map<string, PlainEntry>();
  const secure = new Map<string, string>();
  return {
    plain: {
      read: (key) => plain.get(key),
      keys: () => [...plain.keys()],
      write: async (key, entry) => void plain.set(key, entry),
      remove: async (key) => void plain.delete(key),
      isKept: () => true,
      reload: async () => {},
      changedElsewhere: NEVER,
      tellOthers() {},
      toldByOthers: NEVER,
    },
    secure: {
      // A missing secret reads as null, a missing plain entry as undefined.
      read: async (key) => secure.get(key) ?? null,
      keys: async () => [...secure.keys()],
      write: async (key, value) => void secure.set(key, value),
      remove: async (key) => void secure.delete(key),
      isKept: () => true,
    },
  };
}

export type StoredInTest = Partial<Record<PlainKey, string | boolean>>;

export async function storeAll(store: SharedPrefsStorageService, values: StoredInTest): Promise<void> {
  // `Object.entries` gives the keys as mere strings, and the cast restores the type that the
  // setters take.
  for (const [key, value] of Object.entries(values) as [PlainKey, string | boolean][]) {
    if (typeof value === 'boolean') await store.setBoolValue(key, value);
    else await store.setStringValue(key, value);
  }
}

/**
 * The default is made anew for each call, so two services share data only when both are given the
 * same backends.
 */
export function memoryPrefs(backends = memoryBackends()): Promise<SharedPrefsStorageService> {
  return new SharedPrefsStorageService(async () => backends).init();
}

/** For several pages on one store. What one writes or tells, all hear, itself included. */
export function sharedPrefs(): Promise<SharedPrefsStorageService> {
  const { plain, secure } = memoryBackends();
  const [changed, told] = [new Subject<string>(), new Subject<unknown>()];
  const shared: PlainStore = {
    ...plain,
    async write(key, entry) {
      // The map changes before the key is announced, so a listener that reads at once finds the
      // new value.
      await plain.write(key, entry);
      changed.next(key);
    },
    async remove(key) {
      await plain.remove(key);
      changed.next(key);
    },
    changedElsewhere: changed,
    tellOthers: (word) => told.next(word),
    toldByOthers: told,
  };
  return memoryPrefs({ plain: shared, secure });
}

import { NEVER } from 'rxjs';
import type { PlainEntry, StorageBackends } from './SharedPrefsStorageService.ts';
import { SharedPrefsStorageService } from './SharedPrefsStorageService.ts';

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
      reload: async () => {},
      changedElsewhere: NEVER,
      tellOthers() {},
      toldByOthers: NEVER,
    },
    secure: {
      read: async (key) => secure.get(key) ?? null,
      keys: async () => [...secure.keys()],
      write: async (key, value) => void secure.set(key, value),
      remove: async (key) => void secure.delete(key),
    },
  };
}

export function memoryPrefs(backends = memoryBackends()): Promise<SharedPrefsStorageService> {
  return new SharedPrefsStorageService(async () => backends).init();
}

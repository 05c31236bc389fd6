import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Keeps the names of colleagues up to date. Not there yet. */
export const DirectoryWatch = {
  instance: { start(_store: SharedPrefsStorageService): void {} },
};

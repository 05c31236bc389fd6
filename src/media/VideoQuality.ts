import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** How large the videos are that people send. Not there yet: nobody can send one. */
export const VideoQuality = {
  instance: { begin(_store: SharedPrefsStorageService): void {} },
};

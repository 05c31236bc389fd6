import type { Subscription } from 'rxjs';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** The time from sign-in to sign-out. A switch of account doesn't end it. */
export interface Shell {
  readonly store: SharedPrefsStorageService;
  /** What is added here ends at sign-out, or when the app is stopped for a newer version. */
  readonly running: Subscription;
  /** For a part of a step that may fail by itself: that is traced and reported, and the step goes on. */
  attempt(source: string, name: string, work: () => unknown): Promise<void>;
}

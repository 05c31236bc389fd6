import type { Subscription } from 'rxjs';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** The app as somebody has it who is signed in. It lasts over a switch of account. */
export interface Shell {
  readonly store: SharedPrefsStorageService;
  /** What is added here ends when nobody is signed in any more, or the app is stopped for a newer version. */
  readonly running: Subscription;
  /** For a part of a step that may fail by itself: that is traced and reported, and the step goes on. */
  attempt(source: string, name: string, work: () => unknown): Promise<void>;
}

import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { AppRouter } from '../router.tsx';
import type { OnScreen } from './OnScreen.ts';

/** What everything that the shell starts may need. */
export interface Shell {
  readonly store: SharedPrefsStorageService;
  readonly router: Pick<AppRouter, 'navigate' | 'state'>;
  readonly onScreen: OnScreen;
}

import { BehaviorSubject } from 'rxjs';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

export type AppThemeMode = 'dark' | 'light';

const storedMode = 'app_theme_mode';

/** The look that the person has chosen. Outdoors at night is the harder case, so the app starts dark. */
export class AppThemeController {
  readonly mode = new BehaviorSubject<AppThemeMode>('dark');
  private readonly store: () => SharedPrefsStorageService;

  constructor(store = prefs) {
    this.store = store;
  }

  init(): void {
    this.mode.next(this.store().getStringValue(storedMode) === 'light' ? 'light' : 'dark');
    dress(this.mode.value);
  }

  async setThemeMode(mode: AppThemeMode): Promise<void> {
    if (mode === this.mode.value) return;
    this.mode.next(mode);
    if (document.startViewTransition) {
      // The page may be hidden, and then there is nothing to fade.
      document.startViewTransition(() => dress(this.mode.value)).ready.catch(() => {});
    } else {
      dress(mode);
    }
    await this.store().setStringValue(storedMode, mode);
  }
}

export const appThemeController = new AppThemeController();

function dress(mode: AppThemeMode): void {
  document.documentElement.dataset.theme = mode;
  const colour = getComputedStyle(document.documentElement).getPropertyValue('--system-bars');
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colour);
}

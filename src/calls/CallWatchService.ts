import { ago } from '../host/ago.ts';
import { quietly } from '../network/quietly.ts';
import { getIt } from '../services.ts';
import { browserBackends } from '../storage/browserBackends.ts';
import { prefs, SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

const onScreenKey = 'app_on_screen_at';
/** Leaves room for a late timer. */
const markHoldsFor = 20_000;

/** The first step of the start-up comes here, and does without the host's service and the texts. */
const service = async () =>
  (await import('../host/channels/backgroundServiceChannel.ts')).backgroundServiceChannel;

/** Has the phone watch for calls while the app is away. */
export const CallWatchService = {
  async configure(): Promise<void> {
    const { callWatchNotice } = await import('./notices/callWatchNotice.ts');
    await (await service()).configure(callWatchNotice());
  },

  keepTheAppReachable: (): Promise<void> =>
    quietly(async () => {
      const watch = await service();
      if (!(await watch.isRunning())) await watch.start();
    }),

  stop: (): Promise<void> =>
    quietly(async () => {
      const watch = await service();
      if (await watch.isRunning()) await watch.stop();
    }),

  /** The watch is silent for as long as this is said again and again. */
  setForeground: (onScreen: boolean): Promise<void> =>
    quietly(async () => {
      const store = getIt.has(SharedPrefsStorageService)
        ? prefs()
        : await new SharedPrefsStorageService(browserBackends).init();
      await store.setIntValue(onScreenKey, onScreen ? Date.now() : 0);
    }),

  isTheAppOnScreen(store: SharedPrefsStorageService): boolean {
    const mark = store.getIntValue(onScreenKey);
    return mark > 0 && ago(mark) < markHoldsFor;
  },
};

import { parseIsoDate } from '../../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import type { SosCountdownState } from './SosCountdownState.ts';

type Store = SharedPrefsStorageService;

/** Which account counts, by its scope id; null before one is known. */
type Whose = string | null;

const keysOf = (whose: Whose) => {
  const own = <Name extends PlainKey>(name: Name) => (whose === null ? name : (`${name}::${whose}` as const));
  return {
    active: own('sos_countdown_active'),
    started: own('sos_countdown_started_utc'),
    deadline: own('sos_countdown_deadline_utc'),
  };
};

/**
 * The countdown is stored, so that it goes on when the app is closed in the middle of it. Whoever signs in on the device
 * meanwhile calls nobody.
 */
export const SosCountdownStore = {
  /** How long the person wants a countdown to be. */
  chosenSeconds(store: Store): number {
    const chosen = Number.parseInt(store.getStringValue('sos_timer') ?? '', 10);
    return Math.min(Math.max(Number.isNaN(chosen) ? 0 : chosen, 5), 60);
  },

  /** Also when its deadline has passed: the call for help must not be lost. */
  readActive(store: Store, whose: Whose): SosCountdownState | null {
    const keys = keysOf(whose);
    const started = parseIsoDate(store.getStringValue(keys.started) ?? '');
    const deadline = parseIsoDate(store.getStringValue(keys.deadline) ?? '');
    return store.getBoolValue(keys.active) && started && deadline ? { started, deadline } : null;
  },

  /** The one that is running keeps its deadline. */
  async ensureActive(store: Store, whose: Whose, seconds: number): Promise<SosCountdownState> {
    const keys = keysOf(whose);
    const running = SosCountdownStore.readActive(store, whose);
    if (running) return running;
    const started = new Date();
    const deadline = new Date(started.getTime() + seconds * 1000);
    await Promise.all([
      store.setBoolValue(keys.active, true),
      store.setStringValue(keys.started, started.toISOString()),
      store.setStringValue(keys.deadline, deadline.toISOString()),
    ]);
    return { started, deadline };
  },

  async clear(store: Store, whose: Whose): Promise<void> {
    await store.removeKeys(Object.values(keysOf(whose)));
  },
};

import { parseIsoDate } from '../../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

type Store = SharedPrefsStorageService;

/** A call for help that goes out at the deadline, unless somebody stops it before. */
export interface SosCountdownState {
  readonly started: Date;
  readonly deadline: Date;
}

/** The latest one that this page has seen, and when it is over by a clock that can't be set but sleeps with the device. */
let seen = { deadline: 0, over: 0 };

export const SosCountdownState = {
  /** In milliseconds. A clock that is put back meanwhile makes it no longer than it was. */
  remaining({ started, deadline }: SosCountdownState): number {
    const end = deadline.getTime();
    const left = Math.min(end - Date.now(), end - started.getTime());
    if (seen.deadline !== end) seen = { deadline: end, over: performance.now() + left };
    return Math.max(0, Math.min(left, seen.over - performance.now()));
  },

  remainingSeconds: (countdown: SosCountdownState): number =>
    Math.ceil(SosCountdownState.remaining(countdown) / 1000),
};

/** The countdown is stored, so that it goes on when the app is closed in the middle of it. */
export const SosCountdownStore = {
  /** How long the person wants a countdown to be. */
  chosenSeconds(store: Store): number {
    const chosen = Number.parseInt(store.getStringValue('sos_timer') ?? '', 10);
    return Math.min(Math.max(Number.isNaN(chosen) ? 0 : chosen, 5), 60);
  },

  /** Also when its deadline has passed: the call for help must not be lost. */
  readActive(store: Store): SosCountdownState | null {
    const started = parseIsoDate(store.getStringValue('sos_countdown_started_utc') ?? '');
    const deadline = parseIsoDate(store.getStringValue('sos_countdown_deadline_utc') ?? '');
    return store.getBoolValue('sos_countdown_active') && started && deadline ? { started, deadline } : null;
  },

  /** The one that is running keeps its deadline. */
  async ensureActive(store: Store, seconds: number): Promise<SosCountdownState> {
    const running = SosCountdownStore.readActive(store);
    if (running) return running;
    const started = new Date();
    const deadline = new Date(started.getTime() + seconds * 1000);
    await Promise.all([
      store.setBoolValue('sos_countdown_active', true),
      store.setStringValue('sos_countdown_started_utc', started.toISOString()),
      store.setStringValue('sos_countdown_deadline_utc', deadline.toISOString()),
    ]);
    return { started, deadline };
  },

  async clear(store: Store): Promise<void> {
    await Promise.all([
      store.setBoolValue('sos_countdown_active', false),
      store.removeKey('sos_countdown_started_utc'),
      store.removeKey('sos_countdown_deadline_utc'),
    ]);
  },
};

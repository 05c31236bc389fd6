import { parseIsoDate } from '../account/contract/isoDate.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** A call for help that goes out at the deadline, unless somebody stops it before. */
export interface SosCountdownState {
  readonly started: Date;
  readonly deadline: Date;
}

export const SosCountdownState = {
  isExpired: ({ deadline }: SosCountdownState, now = new Date()): boolean => deadline <= now,
};

/** The countdown is stored, so that it goes on when the app is closed in the middle of it. */
export const SosCountdownStore = {
  /** Also when its deadline has passed: the call for help must not be lost. */
  readActive(store: SharedPrefsStorageService): SosCountdownState | null {
    const started = parseIsoDate(store.getStringValue('sos_countdown_started_utc') ?? '');
    const deadline = parseIsoDate(store.getStringValue('sos_countdown_deadline_utc') ?? '');
    return store.getBoolValue('sos_countdown_active') && started && deadline ? { started, deadline } : null;
  },
};

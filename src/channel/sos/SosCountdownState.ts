import { timeUntil } from '../../host/timeUntil.ts';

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
    const left = Math.min(timeUntil(end), end - started.getTime());
    if (seen.deadline !== end) seen = { deadline: end, over: performance.now() + left };
    return Math.max(0, Math.min(left, seen.over - performance.now()));
  },

  remainingSeconds: (countdown: SosCountdownState): number =>
    Math.ceil(SosCountdownState.remaining(countdown) / 1000),
};

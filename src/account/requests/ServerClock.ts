import { timeUntil } from '../../host/timeUntil.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { perVisit } from '../visit/perVisit.ts';

const minute = 60_000;

const ofVisit = perVisit(() => ({ ahead: 0 }));

/** Times from the server in force are its own clock's, and that of a device may be minutes off. */
export const ServerClock = {
  /** What the server's says now, or at another time of the device's. */
  at: (time = Date.now()): number => time + ofVisit(AccountVisit.current.value).ahead,

  /** When a time that the server has named comes, by the device's clock. */
  here: (time: Date): Date => new Date(time.getTime() - ofVisit(AccountVisit.current.value).ahead),

  /** For what others are told the time of. */
  stamp: (time: Date): string => new Date(ServerClock.at(time.getTime())).toISOString(),

  /**
   * What the visit's server has just said of its time, mostly with the `Date` of an answer. Less than a minute may be the
   * line's doing.
   */
  heard(visit: AccountVisit | null, date: string | Date = ''): void {
    const off = timeUntil(new Date(date));
    if (!Number.isNaN(off)) ofVisit(visit).ahead = Math.abs(off) < minute ? 0 : off;
  },
};

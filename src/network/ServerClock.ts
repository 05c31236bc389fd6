const minute = 60_000;
let ahead = 0;
let heardAt = 0;

/** Times from the server are its own clock's, and that of a device may be minutes off. */
export const ServerClock = {
  /** What the server's says now, or at another time of the device's. */
  at: (time = Date.now()): number => time + ahead,

  /** For what others are told the time of. */
  stamp: (time: Date): string => new Date(ServerClock.at(time.getTime())).toISOString(),

  /** For how long the server has said nothing at all. */
  silentFor: (): number => Math.abs(Date.now() - heardAt),

  /** The `Date` of an answer that has just come. Less than a minute may be the line's doing. */
  heard(date = ''): void {
    heardAt = Date.now();
    const off = Date.parse(date) - Date.now();
    if (!Number.isNaN(off)) ahead = Math.abs(off) < minute ? 0 : off;
  },
};

/** How long until an end that somebody has named. Below 0 once it is past. */
export const timeUntil = (end: Date | number): number => Number(end) - Date.now();

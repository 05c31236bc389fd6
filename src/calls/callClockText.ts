/** "04:07", and "1:02:09" from an hour on. */
export function callClockText(milliseconds: number): string {
  const seconds = Math.max(0, Math.trunc(milliseconds / 1000));
  const hours = Math.trunc(seconds / 3600);
  const rest = [Math.trunc(seconds / 60) % 60, seconds % 60].map((part) => String(part).padStart(2, '0'));
  return [...(hours > 0 ? [hours] : []), ...rest].join(':');
}

/**
 * Writes milliseconds as minutes and seconds, without hours: 3,661,900 gives "61:01".
 */
const longestSeconds = 86_400;

/** "0:07", "60:00". */
export function voiceClock(milliseconds: number): string {
  const seconds = Math.min(Math.max(Math.trunc(milliseconds / 1000), 0), longestSeconds);
  return `${Math.trunc(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

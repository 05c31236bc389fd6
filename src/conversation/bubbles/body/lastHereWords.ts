const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Warns that the position of a call for help is an older one, and says how old. */
export function lastHereWords(at: Date | null, now: Date): string {
  if (!at) return 'Their location was off. This is where they last were.';
  const clock = `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`;
  const isToday = at.toDateString() === now.toDateString();
  const day = isToday ? '' : ` on ${at.getDate()}/${twoDigits(at.getMonth() + 1)}`;
  return `Their location was off. Last here at ${clock}${day}.`;
}

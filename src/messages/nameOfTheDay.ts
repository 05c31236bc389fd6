const day = 86_400_000;
const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const months = 'January February March April May June July August September October November December'.split(
  ' ',
);

/** Counted by the calendar, since the day on which the clocks change is not 24 hours long. */
const dayNumber = (time: Date) => Date.UTC(time.getFullYear(), time.getMonth(), time.getDate()) / day;

/** 0 for today, 1 for yesterday. */
export const calendarDaysAgo = (at: Date, now: Date): number => dayNumber(now) - dayNumber(at);

/** "Today", "Yesterday", "Monday" within a week, then "March 4" and "March 4, 2024". */
export function nameOfTheDay(at: Date, now = new Date()): string {
  const daysAgo = calendarDaysAgo(at, now);
  if (daysAgo === 0) return 'Today';
  if (daysAgo === 1) return 'Yesterday';
  if (daysAgo > 1 && daysAgo < 7) return `${weekdays[at.getDay()]}`;
  const date = `${months[at.getMonth()]} ${at.getDate()}`;
  return at.getFullYear() === now.getFullYear() ? date : `${date}, ${at.getFullYear()}`;
}

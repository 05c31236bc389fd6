/**
 * Words a past moment in its largest whole unit, so the units must run from long to short: 90
 * minutes give "1 hour ago", and less than a minute "just now".
 */
const units = [
  ['day', 86_400_000],
  ['hour', 3_600_000],
  ['minute', 60_000],
] as const;

const words = new Intl.RelativeTimeFormat('en');

export function agoInWords(moment: Date): string {
  const past = Date.now() - moment.getTime();
  const [unit, length] = units.find(([, least]) => past >= least) ?? [];
  return unit && length ? words.format(-Math.floor(past / length), unit) : 'just now';
}

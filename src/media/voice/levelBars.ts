const barsWritten = 56;
/** Of a recording in which nothing is louder than the rest. */
const flat = 0.45;

/** The shape of a recording as it travels with it: 56 digits, from 0 for its quietest to 9 for its loudest. */
export function barsFrom(samples: readonly number[]): string {
  const quietest = samples.reduce((least, one) => Math.min(least, one), Number.POSITIVE_INFINITY);
  const range = samples.reduce((most, one) => Math.max(most, one - quietest), 0);
  return meansOf(samples, barsWritten)
    .map((mean) => Math.round(9 * (range < 1 ? flat : (mean - quietest) / range)))
    .join('');
}

export function readLevels(text: string): number[] {
  return Array.from(text.replace(/\D/g, ''), Number);
}

/** The same shape in more bars, or in fewer. */
export function fitBars(levels: readonly number[], count: number): number[] {
  return meansOf(levels, count).map(Math.round);
}

/** A bar and its gap take 5 pixels. */
export function barsAcross(width: number): number {
  return width > 0 ? Math.min(Math.max(Math.floor((width + 2) / 5), 6), 64) : 0;
}

/** Of so many equal spans. Each takes at least one value, so that a few values are repeated. */
function meansOf(values: readonly number[], count: number): number[] {
  const { length } = values;
  if (length === 0) return [];
  return Array.from({ length: count }, (_, bar) => {
    const span = values.slice(Math.floor((bar * length) / count), Math.ceil(((bar + 1) * length) / count));
    return span.reduce((sum, one) => sum + one) / span.length;
  });
}

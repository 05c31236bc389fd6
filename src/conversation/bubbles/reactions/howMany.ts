/** A count that fits a pill: 999, 1.5K, 150K, 2.5M. */
export function howMany(count: number): string {
  if (count < 1000) return String(count);
  const [share, unit] = count < 1_000_000 ? [count / 1000, 'K'] : [count / 1_000_000, 'M'];
  return `${share.toFixed(share < 100 ? 1 : 0)}${unit}`;
}

/** A distance, no finer than the positions behind it are known. */
export function distanceLabel(metres: number, { accuracy }: { accuracy?: number | null } = {}): string {
  if (metres >= 1000) return `${(metres / 1000).toFixed(1)} km`;
  const step = (accuracy ?? 0) > 50 ? 50 : 10;
  return `${Math.max(1, Math.round(metres / step)) * step} m`;
}

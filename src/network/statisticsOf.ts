import { readObject } from '../host/readers.ts';

type Statistic = Readonly<Record<string, unknown>>;

/** The entries of a WebRTC statistics report, whatever they are packed in. What can't be read is left out. */
export function statisticsOf(report: unknown): Statistic[] {
  if (isCollection(report)) return [...report.values()].flatMap(statisticsOf);
  const entry = readObject(report);
  if (!entry) return [];
  return 'type' in entry ? [entry] : Object.values(entry).flatMap(statisticsOf);
}

/** Lists, maps, and the report of a browser, which is like a map without being one. */
function isCollection(value: unknown): value is { values(): Iterable<unknown> } {
  return (
    typeof value === 'object' && value !== null && 'values' in value && typeof value.values === 'function'
  );
}

/** A number, or a text that is one. */
export function readNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

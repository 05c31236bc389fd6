import { readNumber } from './statisticsOf.ts';

/** A number of a stored or logged record, without its fraction. */
export function readWhole(value: unknown): number | null {
  const number = readNumber(value);
  return number === null ? null : Math.trunc(number);
}

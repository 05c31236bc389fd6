/** One line of the benchmark. */
export interface Measurement {
  name: string;
  unit: string;
  value: number;
  /** What the libraries need for the same when nothing else is around them, in the same run. */
  bare?: number;
  /** The value is to be this at most. */
  aim?: number;
}

export function lineOf({ name, unit, value, bare, aim }: Measurement): string {
  const written = (number: number) => `${(Math.round(number * 10) / 10).toFixed(1)} ${unit}`;
  const besides = [
    bare !== undefined && `bare libraries: ${written(bare)}`,
    aim !== undefined && `aim: ${written(aim)} at most`,
  ].filter(Boolean);
  return `${name}: ${written(value)}${besides.length > 0 ? ` (${besides.join('; ')})` : ''}`;
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

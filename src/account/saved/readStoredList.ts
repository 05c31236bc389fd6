import { readJson, readList } from '../../host/readers.ts';

/**
 * Records that are kept as one JSON text. A damaged text reads as an empty list and a damaged record is left out:
 * neither may keep people from signing in.
 */
export function readStoredList<T>(text: string | null, read: (value: unknown) => T | null): T[] {
  return readList(readJson(text))
    .map(read)
    .filter((one) => one !== null);
}

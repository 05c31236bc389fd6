import type { JsonObject } from './contractReaders.ts';

/** For what is asked again and again: the same answer is read once, and gives the same records. */
export function readOnce<T extends object>(read: (data: JsonObject) => T): (data: JsonObject) => T {
  const known = new WeakMap<JsonObject, T>();
  return (data) => {
    const records = known.get(data) ?? read(data);
    known.set(data, records);
    return records;
  };
}

/**
 * The fresh list, in which whatever has not changed is the very object of before, so that it is not drawn again.
 * Where nothing has changed at all, it is the very list.
 */
export function keepUnchanged<T>(
  before: readonly T[],
  fresh: readonly T[],
  keyOf: (item: T) => unknown,
  isSame: (before: T, fresh: T) => boolean = sameData,
): readonly T[] {
  const known = new Map(before.map((item) => [keyOf(item), item]));
  const kept = fresh.map((item) => {
    const old = known.get(keyOf(item));
    return old !== undefined && isSame(old, item) ? old : item;
  });
  return kept.length === before.length && kept.every((item, place) => item === before[place]) ? before : kept;
}

/** For plain records, lists and dates. */
export function sameData(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  if (one instanceof Date || other instanceof Date) return Number(one) === Number(other);
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => sameData(Reflect.get(one, key), Reflect.get(other, key)))
  );
}

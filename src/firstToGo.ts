/** Of several that are too many: the oldest of whoever has most of them. So nobody's flood costs anybody else theirs. */
export function firstToGo<One>(all: readonly One[], whose: (one: One) => string): One | undefined {
  const counts = new Map<string, number>();
  for (const one of all) counts.set(whose(one), (counts.get(whose(one)) ?? 0) + 1);
  const most = Math.max(...counts.values());
  return all.find((one) => counts.get(whose(one)) === most);
}

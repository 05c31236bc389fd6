export interface ByteRange {
  readonly first: number;
  readonly last: number;
}

/** The one range that a request's header asks for. Null, which means the whole file, for any that cannot be served. */
export function rangeOf(header: string | null, total: number): ByteRange | null {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? [];
  if (!from && !to) return null;
  const first = from ? Number(from) : Math.max(total - Number(to), 0);
  const last = from && to ? Math.min(Number(to), total - 1) : total - 1;
  return first <= last ? { first, last } : null;
}

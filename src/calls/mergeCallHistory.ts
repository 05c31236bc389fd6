import type { CallLogEntry } from './records/CallLogEntry.ts';

/** A call that is in both lists keeps its place in the first, and takes its row from the second. */
export function mergeCallHistory(
  first: readonly CallLogEntry[],
  second: readonly CallLogEntry[],
): CallLogEntry[] {
  return [...new Map([...withKeys(first), ...withKeys(second)]).values()];
}

/** A row without an id is known by whom and when. Several such in one list are several calls. */
function withKeys(rows: readonly CallLogEntry[]): [string, CallLogEntry][] {
  const seen = new Map<string, number>();
  return rows.map((row) => {
    if (row.callId.trim()) return [row.callId, row];
    const mark = `${row.peerId}:${row.at?.toISOString() ?? ''}`;
    const number = seen.get(mark) ?? 0;
    seen.set(mark, number + 1);
    return [`anon:${number}:${mark}`, row];
  });
}

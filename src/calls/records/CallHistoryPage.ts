import { intAt, objectsAt, orNull } from '../../messages/fields.ts';
import { CallLogEntry } from './CallLogEntry.ts';

export interface CallHistoryPage {
  /** Newest first. */
  readonly entries: readonly CallLogEntry[];
  /** What to ask with for the next older page. */
  readonly nextBeforeId: number | null;
  readonly hasMore: boolean;
}

/** The empty page, for what can't be read. */
export function callHistoryPageFrom(value: unknown): CallHistoryPage {
  const page = orNull(value, (json) =>
    Array.isArray(json.calls)
      ? {
          entries: objectsAt(json, 'calls').map(CallLogEntry.fromJson),
          nextBeforeId: intAt(json, 'next_before_id'),
          hasMore: json.has_more === true,
        }
      : null,
  );
  return page ?? { entries: [], nextBeforeId: null, hasMore: false };
}

import { intAt, objectsAt, orNull } from '../../messages/fields.ts';
import { CallLogEntry } from './CallLogEntry.ts';

export interface CallHistoryPage {
  /** Newest first. */
  readonly entries: readonly CallLogEntry[];
  /** What to ask with for the next older page; null where there is none. */
  readonly nextBeforeId: number | null;
}

/** The empty page, for what can't be read. */
export function callHistoryPageFrom(value: unknown): CallHistoryPage {
  const page = orNull(value, (json) =>
    Array.isArray(json.calls)
      ? {
          entries: objectsAt(json, 'calls').map(CallLogEntry.fromJson),
          nextBeforeId: json.has_more === true ? intAt(json, 'next_before_id') : null,
        }
      : null,
  );
  return page ?? { entries: [], nextBeforeId: null };
}

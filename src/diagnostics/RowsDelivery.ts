/*
 * Settles one state out of six row counts, whether an upload is running and the words of the last
 * failure. The state is worked out at each reading, and toJson() carries it beside the counts.
 */
import type { JsonObject } from '../network/contractReaders.ts';

export type RowsDeliveryState =
  | 'nothingRecorded'
  | 'incomplete'
  | 'received'
  | 'onThisPhoneOnly'
  | 'uploading'
  | 'failedRetrying'
  | 'waiting';

export type RowCounts = Record<'total' | 'stored' | 'waiting' | 'lost' | 'localOnly' | 'unknown', number>;

/** How far a range of rows has got on its way to the server. */
export class RowsDelivery {
  readonly counts: Readonly<RowCounts>;
  readonly uploading: boolean;
  /** Of the session that streams. */
  readonly code: string | null;
  readonly why: string | null;

  constructor(counts: RowCounts, uploading: boolean, code: string | null, why: string | null) {
    this.counts = counts;
    this.uploading = uploading;
    this.code = code;
    this.why = why;
  }

  get state(): RowsDeliveryState {
    // The order of the checks decides: one lost or unknown row makes the whole range incomplete,
    // however many are stored. With total 5, stored 3 and localOnly 2 nothing waits, so that is
    // incomplete too. With waiting 2 in place of localOnly, the upload and the last failure
    // decide.
    const { total, stored, waiting, lost, localOnly, unknown } = this.counts;
    if (total === 0) return 'nothingRecorded';
    if (lost > 0 || unknown > 0) return 'incomplete';
    if (total === stored) return 'received';
    if (total === localOnly) return 'onThisPhoneOnly';
    if (waiting === 0) return 'incomplete';
    if (this.uploading) return 'uploading';
    return this.why === null ? 'waiting' : 'failedRetrying';
  }

  toJson(): JsonObject {
    const { total, stored, waiting, lost, localOnly, unknown } = this.counts;
    // A count of unknown rows is left out when it is zero.
    return {
      state: this.state,
      total,
      stored,
      waiting,
      lost,
      local_only: localOnly,
      ...(unknown > 0 && { unknown }),
    };
  }
}

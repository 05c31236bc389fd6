import { perVisit } from '../account/visit/perVisit.ts';
import { ago } from '../host/ago.ts';
import type { CallLogEntry } from './records/CallLogEntry.ts';

const mostRows = 120;
const goodFor = 12 * 3_600_000;

/** The call history as it was last shown, so that it opens filled. It goes with the account's visit. */
export class CallHistoryCache {
  static readonly of = perVisit(() => new CallHistoryCache());

  private rows: readonly CallLogEntry[] = [];
  private writtenAt = 0;

  write(rows: readonly CallLogEntry[]): void {
    this.rows = rows.slice(0, mostRows);
    this.writtenAt = Date.now();
  }

  read(): readonly CallLogEntry[] | null {
    if (ago(this.writtenAt) > goodFor) this.rows = [];
    return this.rows.length > 0 ? this.rows : null;
  }
}

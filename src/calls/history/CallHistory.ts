import { BehaviorSubject } from 'rxjs';
import type { CallHistoryCache } from '../CallHistoryCache.ts';
import type { CustomerCallService } from '../CustomerCallService.ts';
import { mergeCallHistory } from '../mergeCallHistory.ts';
import type { CallLogEntry } from '../records/CallLogEntry.ts';

export interface CallHistoryState {
  /** Newest first. `notNow`: none are known, and the server can't be asked. */
  readonly entries: readonly CallLogEntry[] | 'loading' | 'notNow';
  readonly hasMore: boolean;
}

/** The past calls, as far as they have been paged in. */
export class CallHistory {
  readonly state: BehaviorSubject<CallHistoryState>;

  private readonly calls: Pick<CustomerCallService, 'history'>;
  private readonly cache: CallHistoryCache;
  /** Where the next older page begins; null past the oldest. */
  private cursor: number | null | 'notAsked' = 'notAsked';
  private isLoadingMore = false;

  constructor(calls: Pick<CustomerCallService, 'history'>, cache: CallHistoryCache) {
    this.calls = calls;
    this.cache = cache;
    this.state = new BehaviorSubject<CallHistoryState>({
      entries: cache.read() ?? 'loading',
      hasMore: false,
    });
  }

  async refresh(): Promise<void> {
    const page = await this.calls.history();
    const { shown } = this;
    if (!page) {
      if (!shown) this.show('notNow');
      return;
    }
    // The fresh page gives the order, and has the last word: a call may have been going on when it was first listed.
    const entries = mergeCallHistory(mergeCallHistory(page.entries, shown ?? []), page.entries);
    if (this.cursor === 'notAsked') this.cursor = page.nextBeforeId;
    this.show(entries);
    this.cache.write(entries);
  }

  async loadMore(): Promise<void> {
    const { cursor } = this;
    if (typeof cursor !== 'number' || this.isLoadingMore) return;
    this.isLoadingMore = true;
    const page = await this.calls.history(cursor);
    this.isLoadingMore = false;
    // It is asked for again when the end of the list comes into view anew, or after the next refresh.
    if (!page) return;
    this.cursor = page.nextBeforeId;
    this.show(mergeCallHistory(this.shown ?? [], page.entries));
  }

  private show(entries: CallHistoryState['entries']): void {
    this.state.next({ entries, hasMore: typeof this.cursor === 'number' });
  }

  private get shown(): readonly CallLogEntry[] | null {
    const { entries } = this.state.value;
    return typeof entries === 'string' ? null : entries;
  }
}

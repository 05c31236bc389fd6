import { BehaviorSubject } from 'rxjs';
import type { CallHistoryCache } from '../CallHistoryCache.ts';
import type { CustomerCallService } from '../CustomerCallService.ts';
import { mergeCallHistory } from '../mergeCallHistory.ts';
import type { CallLogEntry } from '../records/CallLogEntry.ts';

export interface CallHistoryState {
  /** Newest first; null until there is something to show. */
  readonly entries: readonly CallLogEntry[] | null;
  readonly hasMore: boolean;
}

/** The past calls, as far as they have been paged in. */
export class CallHistory {
  readonly state: BehaviorSubject<CallHistoryState>;

  private readonly calls: Pick<CustomerCallService, 'history'>;
  private readonly cache: CallHistoryCache;
  private cursor: number | null = null;
  private isLoadingMore = false;

  constructor(calls: Pick<CustomerCallService, 'history'>, cache: CallHistoryCache) {
    this.calls = calls;
    this.cache = cache;
    this.state = new BehaviorSubject<CallHistoryState>({ entries: cache.read(), hasMore: false });
  }

  async refresh(): Promise<void> {
    const page = await this.calls.history();
    const { entries: shown, hasMore } = this.state.value;
    // The fresh page gives the order, and has the last word: a call may have been going on when it was first listed.
    const entries = mergeCallHistory(mergeCallHistory(page.entries, shown ?? []), page.entries);
    this.cursor ??= page.nextBeforeId;
    this.state.next({ entries, hasMore: hasMore || page.hasMore });
    this.cache.write(entries);
  }

  async loadMore(): Promise<void> {
    if (this.cursor === null || this.isLoadingMore || !this.state.value.hasMore) return;
    this.isLoadingMore = true;
    const page = await this.calls.history(this.cursor);
    this.isLoadingMore = false;
    this.cursor = page.nextBeforeId;
    const entries = mergeCallHistory(this.state.value.entries ?? [], page.entries);
    this.state.next({ entries, hasMore: page.hasMore });
  }
}

import { BehaviorSubject, Subscription } from 'rxjs';
import PinIcon from '~icons/material-symbols/keep-rounded';
import { ConnectedSystem } from '../../account/servers/ConnectedSystem.ts';
import type { ChatConversationsCache } from '../../chat/ChatConversationsCache.ts';
import { isPassingFailure, valueOrNull } from '../../chat/ChatResult.ts';
import type { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { loadOnChatEvents } from '../../chat/loadOnChatEvents.ts';
import {
  type PrivateConversation,
  peerOf,
  pinnedIn,
  waitingIn,
  withoutIn,
  withTheSystemThread,
} from '../../chat/PrivateConversation.ts';
import { sayNotDone } from '../../conversation/actions/sayNotDone.ts';
import { keepUnchanged, sameData } from '../../conversation/thread/keepUnchanged.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { emptyConversation } from '../emptyConversation.ts';
import type { HowToEmpty } from '../MayEmpty.ts';

interface ListState {
  readonly rows: readonly PrivateConversation[];
  readonly loading: boolean;
  /** The server could not be asked, and there is nothing older to show. */
  readonly failed: boolean;
}

type Requests = Pick<CustomerChatService, 'conversations' | 'pinConversation' | 'clearConversation'>;

type Cache = ReturnType<typeof ChatConversationsCache.of>;

const cacheKey = 'private-conversations';

/** The account's private conversations, kept fresh between `start` and `stop` while somebody looks at them. */
export class PrivateConversationList {
  readonly state = new BehaviorSubject<ListState>({ rows: [], loading: true, failed: false });
  private readonly poll = new SteadyPoll({ every: 4_000, atStart: true, round: () => this.load() });
  private readonly service: Requests;
  private readonly cache: Cache;
  private isRunning = false;
  private isLookedAt = false;
  private events = Subscription.EMPTY;
  /** A search asks for each of the thousands whom it finds, at every key. */
  private peers: ReadonlySet<number | 'system'> = new Set();
  private asking: Promise<unknown> = Promise.resolve();
  /** Counts what the person has changed: an answer that was asked for before would undo it. */
  private changes = 0;

  constructor(service: Requests, cache: Cache) {
    this.service = service;
    this.cache = cache;
    this.state.subscribe(({ rows }) => {
      this.peers = new Set(rows.map(peerOf));
    });
  }

  start(): void {
    if (this.isRunning) return;
    this.isRunning = true;
    const cached = this.cache.read(cacheKey);
    if (cached?.length) this.show(cached);
    else this.change({ loading: true });
    this.poll.start();
    this.events = loadOnChatEvents({ scope: 'private' }, () => this.asking.then(() => this.load()));
  }

  stop(): void {
    this.isRunning = false;
    this.poll.stop();
    this.events.unsubscribe();
  }

  /** Gives how they look away. What they have read elsewhere meanwhile is asked for at once. */
  lookAt(): () => void {
    this.isLookedAt = true;
    void this.loadAfterAChange();
    return () => {
      this.isLookedAt = false;
    };
  }

  has(userId: number): boolean {
    return this.peers.has(userId);
  }

  waitingIn(peer: number | 'system'): number {
    return waitingIn(this.state.value.rows, peer);
  }

  /** Nothing is fetched that nobody sees: of thousands, the answer is long. */
  async load(): Promise<void> {
    if (!this.isRunning || !this.isLookedAt) return;
    const { changes } = this;
    const asking = this.service.conversations();
    this.asking = asking;
    const result = await asking;
    if (result.kind === 'dropped' || changes !== this.changes) return;
    if (isPassingFailure(result))
      return this.change({ loading: false, failed: this.state.value.rows.length === 0 });
    if (result.kind === 'refused' && result.why === 'menuClosed') return this.change({ loading: false });

    const rows = valueOrNull(result) ?? [];
    this.cache.write(cacheKey, rows);
    if (!this.isRunning) return;
    this.show(rows);
  }

  tryAgain(): Promise<void> {
    this.change({ loading: true });
    return this.load();
  }

  /** The row moves at once; afterwards the server's order holds. */
  async pin(row: PrivateConversation, pinned: boolean): Promise<void> {
    this.changeRows(pinnedIn(this.state.value.rows, row, pinned));
    const result = await this.service.pinConversation(peerOf(row), pinned);
    if (result.kind === 'dropped' || !this.isRunning) return;
    if (result.kind !== 'ok') {
      sayNotDone(result, `That could not be ${pinned ? 'pinned' : 'unpinned'}.`, PinIcon);
      // Without a network no answer will put it back.
      this.changeRows(pinnedIn(this.state.value.rows, row, row.pinned));
    }
    await this.loadAfterAChange();
  }

  /** Gives whether the conversation has gone. */
  async delete(row: PrivateConversation, how: HowToEmpty): Promise<boolean> {
    if (!(await emptyConversation(this.service, peerOf(row), how)) || !this.isRunning) return false;
    this.changeRows(withoutIn(this.state.value.rows, row));
    void this.loadAfterAChange();
    return true;
  }

  /** A request under way is shared by all that ask meanwhile, and its answer is too old. */
  private async loadAfterAChange(): Promise<void> {
    this.changes++;
    await this.asking;
    await this.load();
  }

  private changeRows(rows: readonly PrivateConversation[]): void {
    this.changes++;
    this.change({ rows });
  }

  private show(rows: readonly PrivateConversation[]): void {
    const hasSystem = ConnectedSystem.of(prefs()).connected;
    const fresh = withTheSystemThread(rows, hasSystem);
    const kept = keepUnchanged(this.state.value.rows, fresh, peerOf);
    this.change({ rows: kept, loading: false, failed: false });
  }

  private change(part: Partial<ListState>): void {
    const changed = { ...this.state.value, ...part };
    if (!sameData(this.state.value, changed)) this.state.next(changed);
  }
}

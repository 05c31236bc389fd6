import { firstValueFrom, ReplaySubject } from 'rxjs';
import { isOutOfTime, type SpeechItem, type SpeechOutcome } from '../SpeechItem.ts';
import type { QueueOperations } from './QueueOperations.ts';
import type { StoredItems } from './StoredItems.ts';
import { byTurn } from './turns.ts';

export const mostAttempts = 3;
const mostFinishedKept = 200;

interface Entry {
  readonly item: SpeechItem;
  /** Null for one that was found in the store: no call here waits for it. */
  readonly answer: ReplaySubject<SpeechOutcome> | null;
}

const identityOf = ({ account, key }: SpeechItem) => `${account} ${key}`;

/** The items that this page is to say, from their arrival to their end. */
export class QueuedItems {
  private readonly entries = new Map<string, Entry>();
  private readonly stored: StoredItems;
  private readonly operations: QueueOperations;
  /** Another page may store a message a moment before it learns that it has just been said. */
  private finished: string[] = [];
  private lastOrder = 0;

  constructor(stored: StoredItems, operations: QueueOperations) {
    this.stored = stored;
    this.operations = operations;
  }

  get inTurn(): SpeechItem[] {
    return [...this.entries.values()].map(({ item }) => item).sort(byTurn);
  }

  has(item: SpeechItem): boolean {
    return this.entries.get(item.key)?.item === item;
  }

  /** Undefined when nothing with that key is here. */
  outcomeOf(key: string): Promise<SpeechOutcome> | undefined {
    const entry = this.entries.get(key);
    return entry && (entry.answer ? firstValueFrom(entry.answer) : Promise.resolve('handedOver'));
  }

  /** In microseconds, so that the orders of several pages can be compared. */
  nextOrder(): number {
    this.lastOrder = Math.max(Date.now() * 1000, this.lastOrder + 1);
    return this.lastOrder;
  }

  add(item: SpeechItem): Promise<SpeechOutcome> {
    const answer = new ReplaySubject<SpeechOutcome>(1);
    this.put({ item, answer });
    void this.stored.write(item);
    return firstValueFrom(answer);
  }

  /** Takes over what other pages, or an earlier start, have stored. Gives what is new. */
  adoptTheStored(): SpeechItem[] {
    const found = this.stored.read().filter(({ key }) => !this.entries.has(key));
    for (const item of found) {
      this.put({ item, answer: null });
      if (this.finished.includes(identityOf(item))) void this.end(item, 'notWanted');
      else if (isOutOfTime(item)) void this.end(item, 'expired');
      else if (item.attempts >= mostAttempts) void this.end(item, 'gaveUp');
    }
    return found.filter((item) => this.has(item));
  }

  /** Forgets them all. Those that are stored stay there, for the page that speaks next. */
  handOver(): void {
    const given = [...this.entries.values()];
    this.entries.clear();
    for (const { answer } of given) answer?.next('handedOver');
  }

  /** The item has gone at once; `add` is answered when that is written down. */
  async end(item: SpeechItem, outcome: SpeechOutcome): Promise<void> {
    if (!this.has(item)) return;
    const answer = this.entries.get(item.key)?.answer;
    this.entries.delete(item.key);
    const isSaid = outcome === 'finished';
    if (isSaid) this.finished = [...this.finished, identityOf(item)].slice(-mostFinishedKept);
    await Promise.allSettled([
      isSaid && this.operations.saidIt(item),
      (outcome === 'expired' || outcome === 'gaveUp') && this.operations.gaveUpOn(item, outcome),
      this.stored.remove(item),
    ]);
    answer?.next(outcome);
  }

  private put(entry: Entry): void {
    this.entries.set(entry.item.key, entry);
    this.lastOrder = Math.max(this.lastOrder, entry.item.order);
  }
}

import { filter, firstValueFrom, type Observable, Subscription, timer } from 'rxjs';
import { firstToGo } from '../../firstToGo.ts';
import { ago } from '../../host/ago.ts';
import { timeUntil } from '../../host/timeUntil.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { AirKind } from '../../voice/AirKind.ts';
import { type OnTheAir, settleTime } from '../../voice/OnTheAir.ts';
import { isOutOfTime, type SpeechItem, type SpeechOutcome } from '../SpeechItem.ts';
import { Attempt } from './Attempt.ts';
import { mostAttempts, QueuedItems } from './QueuedItems.ts';
import type { QueueOperations } from './QueueOperations.ts';
import { SpeakingLease } from './SpeakingLease.ts';
import { StoredItems } from './StoredItems.ts';
import { airAllows, HeardInARow, outranks } from './turns.ts';

/**
 * `app` is the page that the person sees. A `visitor` is a page in the background, which speaks while the app does not
 * run. A `solo` queue does not look at others.
 */
export type SpeechRole = 'solo' | 'app' | 'visitor';

const mostItems = 100;
const mostInterruptions = 12;
const retryAfter = 1000;
const askAgainAfter = 15_000;
const longestSleep = 30_000;

/** Says one thing at a time, the most urgent first, and never over an open microphone. */
export class SpeechQueue {
  private readonly air: OnTheAir;
  private readonly operations: QueueOperations;
  private readonly stored: StoredItems;
  private readonly items: QueuedItems;
  private readonly lease: SpeakingLease;
  /** Another page has queued or said something, or has taken or returned the lease. */
  private readonly changedElsewhere: Observable<unknown>;
  /** When each was last kept back, since the person wants no sound just now. */
  private readonly heldBackAt = new WeakMap<SpeechItem, number>();
  private readonly heard = new HeardInARow();
  private role: SpeechRole;
  private isTheAppHere = false;
  private current: Attempt | null = null;
  private isRunning = false;
  private running = Promise.resolve();
  /** While it is open, nothing new begins. */
  private settling = Subscription.EMPTY;
  private sleeping = Subscription.EMPTY;
  private lastHeld: ReadonlySet<AirKind>;

  constructor(
    store: SharedPrefsStorageService,
    air: OnTheAir,
    operations: QueueOperations,
    role: SpeechRole,
  ) {
    this.air = air;
    this.operations = operations;
    this.role = role;
    this.stored = new StoredItems(store);
    this.items = new QueuedItems(this.stored, operations);
    this.lease = new SpeakingLease(store);
    this.changedElsewhere = store.changedElsewhere.pipe(filter((key) => key.startsWith('speech_')));
    this.lastHeld = air.held();
    air.changes.subscribe(() => this.airChanged());
  }

  /** Answers when the item has ended. */
  async add(item: SpeechItem): Promise<SpeechOutcome> {
    const known = this.items.outcomeOf(item.key);
    if (known) return known;
    if (isOutOfTime(item)) return 'expired';
    item.order ||= this.nextOrder();
    const outcome = this.items.add(item);
    this.makeWayFor(item);
    this.kick();
    // A visitor's page is closed once it is answered, and others may have left their items to it.
    if (this.role === 'visitor') await this.running;
    return outcome;
  }

  /** What is being said, too. */
  get unsaid(): readonly SpeechItem[] {
    return this.items.inTurn;
  }

  holds(key: string): boolean {
    return this.stored.has(key) || this.items.outcomeOf(key) !== undefined;
  }

  holdsMark(mark: string): boolean {
    return [...this.items.inTurn, ...this.stored.read()].some(({ saidMarks }) => saidMarks.includes(mark));
  }

  nextOrder(): number {
    return this.items.nextOrder();
  }

  /** What was being said begins again shortly. */
  async interruptForAMoment(): Promise<void> {
    if (!this.current || this.current.isPreparingSound) return;
    this.settleFor(settleTime);
    await this.current.cutOff();
  }

  /** After a change of what is wanted. */
  async lookAgain(): Promise<void> {
    if (this.current && this.operations.stillWanted(this.current.item) !== 'go') await this.current.cutOff();
    this.kick();
  }

  dropAutomatic(): Promise<void> {
    return this.drop((item) => item.kind === 'byHand' || this.operations.stillWanted(item) === 'drop');
  }

  dropByHand(): Promise<void> {
    return this.drop(({ kind }) => kind === 'byHand');
  }

  /** What is being said is said to its end. */
  dropWhatWaits(isOutOfDate: (item: SpeechItem) => boolean): Promise<void> {
    return this.drop((item) => item !== this.current?.item && isOutOfDate(item));
  }

  takeBack(item: SpeechItem): Promise<void> {
    return this.drop((one) => one === item);
  }

  /** An item that tells of several begins with the first. */
  dropWhatReads(mark: string): Promise<void> {
    return this.drop(({ saidMarks }) => saidMarks[0] === mark);
  }

  /** Also what was asked for by hand: it may be one of that account's messages. */
  dropAllOf(account: string): Promise<void> {
    return this.drop((item) => item.account === account || item.kind === 'byHand');
  }

  /** Pages in the background leave speaking to this one, until the subscription is ended. */
  becomeTheApp(): Subscription {
    this.role = 'app';
    const speaking = this.lease.speakAsTheApp();
    speaking.add(this.changedElsewhere.subscribe(() => this.pickUpWhatWasLeft()));
    speaking.add(() => {
      this.role = 'solo';
    });
    this.kick();
    return speaking;
  }

  pickUpWhatWasLeft(): void {
    // What is stored is touched only by the page that speaks.
    if (this.role === 'app' && !this.lease.holder) this.adoptTheStored();
    this.kick();
  }

  private adoptTheStored(): void {
    for (const item of this.items.adoptTheStored()) this.makeWayFor(item);
  }

  private async drop(isUnwanted: (item: SpeechItem) => boolean): Promise<void> {
    const ending = this.items.inTurn.filter(isUnwanted).map((item) => this.items.end(item, 'notWanted'));
    this.cutOffWhatHasGone();
    await Promise.all(ending);
  }

  private cutOffWhatHasGone(): void {
    if (this.current && !this.items.has(this.current.item)) void this.current.cutOff();
  }

  private makeWayFor(item: SpeechItem): void {
    const all = this.items.inTurn;
    const ordinary = all.filter((one) => one.level === 'normal' && one !== this.current?.item);
    // What no colleague wrote counts by itself.
    const tooMuch = all.length > mostItems && firstToGo(ordinary, ({ from, key }) => from || key);
    if (tooMuch) void this.items.end(tooMuch, 'gaveUp');
    if (this.current && outranks(item, this.current.item)) void this.current.cutOff();
  }

  private airChanged(): void {
    const [before, held] = [this.lastHeld, this.air.held()];
    this.lastHeld = held;
    const hasGoneQuiet = before.size > 0 && held.size === 0;
    const hasClosed = before.has('microphoneOpen') && !held.has('microphoneOpen');
    if (hasGoneQuiet || hasClosed) this.settleFor(settleTime);
    if (this.current && !airAllows(this.current.item, held)) void this.current.cutOff();
    this.kick();
  }

  private settleFor(time: number): void {
    this.settling.unsubscribe();
    this.settling = timer(time).subscribe(() => {
      this.settling = Subscription.EMPTY;
      this.kick();
    });
  }

  private kick(): void {
    if (!this.isRunning) this.running = this.role === 'visitor' ? this.visit() : this.run();
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    this.sleeping.unsubscribe();
    try {
      for (;;) {
        if (this.role === 'app') {
          await this.lease.untilFree();
          this.adoptTheStored();
        }
        this.endWhatIsNotWanted();
        const item = this.findNext();
        if (!item) break;
        await this.say(item);
      }
    } finally {
      this.isRunning = false;
      this.wakeUpLater();
    }
  }

  /** Says what it may while it holds the lease. The rest stays in the store for the app, or for the next page. */
  private async visit(): Promise<void> {
    this.isRunning = true;
    this.isTheAppHere = false;
    const held = await this.lease.take(() => {
      this.isTheAppHere = true;
      void this.current?.cutOff();
    });
    // An emergency alert that another page has queued does not wait for the end of a long message.
    held?.add(this.changedElsewhere.subscribe(() => this.adoptTheStored()));
    try {
      while (held && !this.isTheAppHere) {
        this.adoptTheStored();
        this.endWhatIsNotWanted();
        const item = this.findNext();
        if (item) await this.say(item);
        else if (this.settling.closed) break;
        else await firstValueFrom(timer(settleTime));
      }
    } finally {
      held?.unsubscribe();
      this.items.handOver();
      this.isRunning = false;
    }
  }

  private endWhatIsNotWanted(): void {
    for (const item of this.items.inTurn) {
      if (isOutOfTime(item)) void this.items.end(item, 'expired');
      else if (this.operations.stillWanted(item) === 'drop') void this.items.end(item, 'notWanted');
    }
  }

  private findNext(): SpeechItem | undefined {
    const all = this.items.inTurn;
    const first = all.find((item) => this.mayBegin(item));
    if (!first || !this.heard.hasHadItsTurn(first)) return first;
    const isAnothers = ({ level, from }: SpeechItem) => level === first.level && from !== first.from;
    return all.find((item) => isAnothers(item) && this.mayBegin(item)) ?? first;
  }

  private mayBegin(item: SpeechItem): boolean {
    return (
      this.settling.closed &&
      !isOutOfTime(item) &&
      this.heldBackFor(item) <= 0 &&
      airAllows(item, this.air.held()) &&
      this.operations.stillWanted(item) === 'go'
    );
  }

  /** In milliseconds. */
  private heldBackFor(item: SpeechItem): number {
    const since = this.heldBackAt.get(item) ?? Number.NEGATIVE_INFINITY;
    return askAgainAfter - ago(since);
  }

  private async say(item: SpeechItem): Promise<void> {
    const verdict = await this.operations.justBeforeSaying(item);
    if (verdict === 'drop') return this.items.end(item, 'notWanted');
    if (verdict === 'wait') return void this.heldBackAt.set(item, Date.now());
    // Asking took time, in which a microphone may have opened, or something more urgent have come.
    if (this.findNext() !== item) return;

    item.attempts++;
    void this.stored.write(item);
    this.current = new Attempt(item, this.operations);
    const result = await this.current.run();
    this.current = null;
    if (!this.items.has(item)) return;
    if (result === 'finished') {
      this.heard.said(item);
      return this.items.end(item, 'finished');
    }

    if (result === 'cutOff') {
      item.attempts--;
      item.interruptions++;
    }
    const wasCutOffTooOften = item.level !== 'order' && item.interruptions >= mostInterruptions;
    if (item.attempts >= mostAttempts || wasCutOffTooOften) return this.items.end(item, 'gaveUp');
    if (result === 'failed') this.settleFor(retryAfter);
    void this.stored.write(item);
  }

  private wakeUpLater(): void {
    const items = this.items.inTurn;
    if (items.length === 0) return;
    const times = items.flatMap((item) => [timeUntil(item.expires), this.heldBackFor(item)]);
    const waits = times.filter((time) => time > 0);
    const wait = Math.min(longestSleep, this.air.lookAgainIn ?? longestSleep, ...waits);
    // A voice may have stopped counting meanwhile.
    this.sleeping = timer(Math.max(wait, 50)).subscribe(() => this.airChanged());
  }
}

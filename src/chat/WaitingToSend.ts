import { Subject } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { type ChatResult, isPassingFailure } from './ChatResult.ts';
import { isInReach } from './requests/isInReach.ts';

interface Waiting {
  readonly key: string;
  readonly send: (hasFailedOften: boolean) => Promise<ChatResult<unknown>>;
  /** How often it was not taken while the server answered. */
  failures: number;
}

/** What the queue is told when the account is going, or has no session just now. */
export const waitsForItsAccount = { kind: 'offline' } as const;

/** After so many failures, the rest is tried too: the server, or a gateway before it, may fail over this one alone. */
const holdsUpOthersFor = 6;

/** The texts, edits and reactions that found no network. They go out in their order, for as long as the visit lasts. */
export class WaitingToSend {
  static readonly of = perVisit((visit) => new WaitingToSend(visit));

  /** Each time when what found no network may be tried again. */
  readonly nextTry = new Subject<void>();
  private readonly visit: AccountVisit;
  private waiting: readonly Waiting[] = [];
  private flushing = false;
  private lastFlush = Promise.resolve();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  /**
   * Takes the place of what waits under the same key, at the back. `send` tries again, deals with a success or a
   * refusal itself, and gives what the server said: only a passing failure keeps it waiting. It is told when it has failed
   * often while the server answered: then a page that refuses it is no passing one.
   */
  hold(key: string, send: Waiting['send']): void {
    this.drop(key);
    this.waiting = [...this.waiting, { key, send, failures: 0 }];
  }

  drop(key: string): void {
    this.waiting = this.waiting.filter((one) => one.key !== key);
  }

  /** Goes on until one has to wait longer. Does nothing while another flush runs. */
  async flush(isTheLast = false): Promise<void> {
    this.nextTry.next();
    if (this.flushing) return;
    this.lastFlush = this.sendInOrder(isTheLast);
    await this.lastFlush;
  }

  /** Before the account goes. One that runs is waited for, and may have begun without a network. */
  async flushAtLast(): Promise<void> {
    await this.lastFlush;
    await this.flush(true);
  }

  private async sendInOrder(isTheLast: boolean): Promise<void> {
    this.flushing = true;
    // Asked before the first try: one that is refused on its way looks like a missing network.
    const isThere = isInReach(this.visit).value;
    try {
      let passedOver = 0;
      while (!this.visit.isOver) {
        const one = this.waiting[passedOver];
        if (!one) return;
        const hasFailedOften = isThere && one.failures + 1 >= holdsUpOthersFor;
        const result = await one.send(hasFailedOften);
        // Not by its key: a newer one may have been held under that meanwhile.
        if (!isPassingFailure(result)) this.waiting = this.waiting.filter((other) => other !== one);
        // The account may never come back for those behind it.
        else if (isTheLast && 'mayBeANo' in result) passedOver += 1;
        else if ((result.kind === 'offline' && !isThere) || ++one.failures < holdsUpOthersFor) return;
        else passedOver += 1;
      }
    } finally {
      this.flushing = false;
    }
  }
}

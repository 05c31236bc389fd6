import { Subject } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { type ChatResult, isPassingFailure } from './ChatResult.ts';

interface Waiting {
  readonly key: string;
  readonly send: () => Promise<ChatResult<unknown>>;
}

/** The texts, edits and reactions that found no network. They go out in their order, for as long as the visit lasts. */
export class WaitingToSend {
  static readonly of = perVisit((visit) => new WaitingToSend(visit));

  /** Each time when what found no network may be tried again. */
  readonly nextTry = new Subject<void>();
  private readonly visit: AccountVisit;
  private waiting: readonly Waiting[] = [];
  private flushing = false;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  /** Something new that went out at once would overtake what waits. */
  get isEmpty(): boolean {
    return this.waiting.length === 0;
  }

  /**
   * Takes the place of what waits under the same key, at the back. `send` tries again, deals with a success or a
   * refusal itself, and gives what the server said: only a passing failure keeps it waiting.
   */
  hold(key: string, send: Waiting['send']): void {
    this.drop(key);
    this.waiting = [...this.waiting, { key, send }];
  }

  drop(key: string): void {
    this.waiting = this.waiting.filter((one) => one.key !== key);
  }

  /** Goes on until one has to wait longer. Does nothing while another flush runs. */
  async flush(): Promise<void> {
    this.nextTry.next();
    if (this.flushing) return;
    this.flushing = true;
    try {
      for (let first = this.waiting[0]; first && !this.visit.isOver; first = this.waiting[0]) {
        if (isPassingFailure(await first.send())) return;
        // Not by its key: a newer one may have been held under that meanwhile.
        this.waiting = this.waiting.filter((one) => one !== first);
      }
    } finally {
      this.flushing = false;
    }
  }
}

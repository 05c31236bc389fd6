export interface Transfer {
  readonly way: 'up' | 'down';
  /** `small`: a face or a thumbnail. `long`: a video or a file, which may take minutes. */
  readonly size: 'small' | 'medium' | 'long';
  /** Nobody waits for it now: it makes way for what somebody has opened, and begins anew later. */
  readonly canWait?: () => boolean;
}

interface Turn extends Transfer {
  readonly makesWay: AbortController;
}

interface Waiting extends Turn {
  begin(): void;
}

/**
 * A browser opens six connections to one server, and what is asked for after that waits, be it a call for help. So
 * what takes long waits here instead: five run at most, and the sixth connection stays free.
 */
export class TransferTurns {
  static readonly instance = new TransferTurns();

  private readonly running = new Set<Turn>();
  private readonly line = new Set<Waiting>();

  /**
   * Begins the work when its turn has come. Null, and at once, when it is stopped before that. The signal that the work
   * is given asks it to make way: it then fails, and is called again later.
   */
  async take<T>(
    transfer: Transfer,
    signal: AbortSignal | undefined,
    work: (makesWay: AbortSignal) => Promise<T>,
  ): Promise<T | null> {
    const turn = await this.turnFor(transfer, signal);
    if (!turn) return null;
    const makesWay = turn.makesWay.signal;
    try {
      return await work(makesWay);
    } catch (error) {
      if (!makesWay.aborted) throw error;
    } finally {
      this.running.delete(turn);
      this.callTheNext();
    }
    return this.take(transfer, signal, work);
  }

  private turnFor(transfer: Transfer, signal?: AbortSignal): Promise<Turn | null> {
    return new Promise((resolve) => {
      if (signal?.aborted) return resolve(null);
      const begin = () => {
        // An account's signal outlives thousands of transfers, and would hold on to all of them.
        signal?.removeEventListener('abort', leave);
        resolve(waiting);
      };
      const waiting = { ...transfer, makesWay: new AbortController(), begin };
      const leave = () => this.line.delete(waiting) && resolve(null);
      signal?.addEventListener('abort', leave, { once: true });
      this.line.add(waiting);
      this.callTheNext();
    });
  }

  /** Also for whoever begins to wait for something, or no longer does. */
  callTheNext(): void {
    for (const next of [...this.line].sort((a, b) => rankOf(a) - rankOf(b))) {
      if (hasRoomFor(next, [...this.running])) {
        this.line.delete(next);
        this.running.add(next);
        next.begin();
      } else if (next.size === 'long' && rankOf(next) === 0) this.makeWayFor(next);
    }
  }

  /** The one that began last has the least to lose. */
  private makeWayFor(next: Transfer): void {
    const running = [...this.running];
    if (running.some(({ makesWay }) => makesWay.signal.aborted)) return;
    const gives = (one: Turn) =>
      one.canWait?.() &&
      hasRoomFor(
        next,
        running.filter((other) => other !== one),
      );
    running.findLast(gives)?.makesWay.abort();
  }
}

/** Somebody looks for what comes down. What goes up does so behind their back. */
const rankOf = ({ way, canWait }: Transfer) => (way === 'up' ? 2 : canWait?.() ? 1 : 0);

function hasRoomFor({ way, size }: Transfer, running: readonly Transfer[]): boolean {
  const small = running.filter((one) => one.size === 'small');
  if (size === 'small') return small.length < 2;
  if (running.length - small.length >= 3) return false;
  // One of the three turns is for pictures and voice notes, and a video that goes up leaves one to those that come.
  const long = running.filter((one) => one.size === 'long');
  return size !== 'long' || (long.length < 2 && (way === 'down' || long.every((one) => one.way === 'down')));
}

export interface Transfer {
  readonly way: 'up' | 'down';
  /** `small`: a face or a thumbnail. `long`: a video or a file, which may take minutes. */
  readonly size: 'small' | 'medium' | 'long';
}

interface Waiting extends Transfer {
  begin(): void;
}

/**
 * A browser opens six connections to one server, and what is asked for after that waits, be it a call for help. So
 * what takes long waits here instead: five run at most, and the sixth connection stays free.
 */
export class TransferTurns {
  static readonly instance = new TransferTurns();

  private readonly running = new Set<Transfer>();
  private readonly line = new Set<Waiting>();

  /** Begins the work when its turn has come. Null, and at once, when it is stopped before that. */
  async take<T>(
    transfer: Transfer,
    signal: AbortSignal | undefined,
    work: () => Promise<T>,
  ): Promise<T | null> {
    const turn = await this.turnFor(transfer, signal);
    if (!turn) return null;
    try {
      return await work();
    } finally {
      this.running.delete(turn);
      this.callTheNext();
    }
  }

  private turnFor(transfer: Transfer, signal?: AbortSignal): Promise<Transfer | null> {
    return new Promise((resolve) => {
      if (signal?.aborted) return resolve(null);
      const begin = () => {
        // An account's signal outlives thousands of transfers, and would hold on to all of them.
        signal?.removeEventListener('abort', leave);
        resolve(waiting);
      };
      const waiting = { ...transfer, begin };
      const leave = () => this.line.delete(waiting) && resolve(null);
      signal?.addEventListener('abort', leave, { once: true });
      this.line.add(waiting);
      this.callTheNext();
    });
  }

  private callTheNext(): void {
    // Somebody looks for what comes down. What goes up does so behind their back.
    const inOrder = [...this.line].sort((a, b) => Number(a.way === 'up') - Number(b.way === 'up'));
    for (const next of inOrder) {
      if (!hasRoomFor(next, [...this.running])) continue;
      this.line.delete(next);
      this.running.add(next);
      next.begin();
    }
  }
}

function hasRoomFor({ way, size }: Transfer, running: readonly Transfer[]): boolean {
  const small = running.filter((one) => one.size === 'small');
  if (size === 'small') return small.length < 2;
  if (running.length - small.length >= 3) return false;
  // One of the three turns is for pictures and voice notes, and a video that goes up leaves one to those that come.
  const long = running.filter((one) => one.size === 'long');
  return size !== 'long' || (long.length < 2 && (way === 'down' || long.every((one) => one.way === 'down')));
}

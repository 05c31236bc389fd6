export interface SteadyPollOptions {
  /** Milliseconds from the end of one round to the start of the next. */
  every: number;
  round: () => Promise<unknown>;
  /** A round is left out unless this says true. */
  onlyWhen?: () => boolean;
  /** Whether `start` runs a round at once. */
  atStart: boolean;
}

/**
 * Asks again and again, but never twice at once: a slow server gets its pause after each answer. What reads a long answer
 * stands in `readOnce`. Where a late one must not hold up the next, there is `OverlappingQuestions`.
 */
export class SteadyPoll {
  private readonly options: SteadyPollOptions;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private started = false;
  private busy = false;

  constructor(options: SteadyPollOptions) {
    this.options = options;
  }

  start(): void {
    if (this.started) return;
    this.started = true;
    if (this.options.atStart) this.runRound();
    else this.schedule();
  }

  /** Runs until its owner ends: an account's visit, or a subscription. Not at all if that is over. */
  startFor(owner: { add(end: () => void): void }): void {
    let isOver = false;
    owner.add(() => {
      isOver = true;
      this.stop();
    });
    if (!isOver) this.start();
  }

  /** A round that is running ends by itself and is the last. */
  stop(): void {
    this.started = false;
    clearTimeout(this.timer);
  }

  private schedule(): void {
    if (!this.started) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.runRound(), this.options.every);
  }

  private async runRound(): Promise<void> {
    if (!this.started || this.busy) return;
    this.busy = true;
    try {
      const { onlyWhen, round } = this.options;
      if (!onlyWhen || onlyWhen()) await round();
    } catch {
      // The next round is the second try.
    }
    this.busy = false;
    this.schedule();
  }
}

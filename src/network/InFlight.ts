interface Running<T> {
  readonly outcome: Promise<T>;
  readonly askers: (() => boolean)[];
}

const always = () => true;

/** Equal requests that are made while the first one runs share its outcome. */
export class InFlight<T> {
  private readonly running = new Map<string, Running<T>>();

  /** One that waits in a line can ask whether any of those who share it still want it. */
  share(key: string, start: (isWanted: () => boolean) => Promise<T>, isWanted = always): Promise<T> {
    const running = this.running.get(key);
    if (running) {
      running.askers.push(isWanted);
      return running.outcome;
    }
    const askers = [isWanted];
    const outcome = start(() => askers.some((wants) => wants())).finally(() => this.running.delete(key));
    this.running.set(key, { outcome, askers });
    return outcome;
  }
}

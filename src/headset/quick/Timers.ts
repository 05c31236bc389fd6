/** One-shot timers by name, so that one owner can end them all. */
export class Timers<Name extends string> {
  private readonly running = new Map<string, ReturnType<typeof setTimeout>>();

  /** In place of the one that runs under this name. */
  start(name: Name, ms: number, work: () => void): void {
    this.stop(name);
    this.running.set(name, setTimeout(work, ms));
  }

  stop(name: Name): void {
    clearTimeout(this.running.get(name));
  }

  stopAll(): void {
    for (const timer of this.running.values()) clearTimeout(timer);
  }
}

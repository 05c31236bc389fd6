/**
 * The same question, asked again and again without waiting for the last answer. One that is answered ends those from before
 * it: what comes of them late is older than what is known.
 */
export class OverlappingQuestions {
  /** In the order in which they were asked. */
  private readonly open = new Set<AbortController>();

  get isWaiting(): boolean {
    return this.open.size > 0;
  }

  /** Fails as the question does. Null where a later one was answered first, or all were ended. */
  async ask<T>(question: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
    const own = new AbortController();
    this.open.add(own);
    try {
      const answer = await question(own.signal);
      if (own.signal.aborted) return null;
      this.end({ before: own });
      return answer;
    } catch (failure) {
      if (own.signal.aborted) return null;
      throw failure;
    } finally {
      this.open.delete(own);
    }
  }

  /** All of them, unless it is said before which one. */
  end({ before }: { before?: AbortController } = {}): void {
    for (const one of this.open) {
      if (one === before) return;
      this.open.delete(one);
      one.abort();
    }
  }
}

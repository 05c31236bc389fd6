import type { LiveEvent } from '../../account/contract/LiveEvent.ts';

/** Remembers the newest keys, up to a number of them. */
export class RecentKeys {
  private readonly keys = new Set<string>();
  private readonly most: number;

  constructor(most: number) {
    this.most = most;
  }

  has(key: string): boolean {
    return this.keys.has(key);
  }

  add(key: string): void {
    this.keys.add(key);
    const [oldest] = this.keys;
    if (this.keys.size > this.most && oldest !== undefined) this.keys.delete(oldest);
  }
}

/** The server counts its events. So what comes twice or late is known, and what never came is noticed. */
export class LiveEventGate {
  private readonly applied = new RecentKeys(200);
  private lastSequence = 0;
  private missed = false;

  shouldApply({ eventId, sequence }: LiveEvent): boolean {
    if (this.applied.has(eventId)) return false;
    if (sequence !== null) {
      if (sequence <= this.lastSequence) return false;
      if (this.lastSequence > 0 && sequence > this.lastSequence + 1) this.missed = true;
      this.lastSequence = sequence;
    }
    if (eventId) this.applied.add(eventId);
    return true;
  }

  /** Whether events were missed since the last time this was asked. */
  clearMissed(): boolean {
    const { missed } = this;
    this.missed = false;
    return missed;
  }
}

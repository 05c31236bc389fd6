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

/**
 * The server counts its events. So what comes twice or late is known, and what never came is noticed. Only where it
 * was started anew may it count from 1 again, and then the line to it is new as well.
 */
export class LiveEventGate {
  private readonly applied = new RecentKeys(200);
  private lastSequence = 0;
  private lineIsNew = false;
  private missed = false;

  lineOpened(): void {
    this.lineIsNew = true;
  }

  shouldApply({ eventId, sequence }: LiveEvent): boolean {
    if (this.applied.has(eventId)) return false;
    if (sequence !== null && !this.count(sequence)) return false;
    if (eventId) this.applied.add(eventId);
    return true;
  }

  /** Some servers count their alerts too. Others give them the number of the event before. */
  alertCame({ sequence }: LiveEvent): void {
    if (sequence !== null && sequence !== this.lastSequence) this.count(sequence);
  }

  /** Whether events were missed since the last time this was asked. */
  clearMissed(): boolean {
    const { missed } = this;
    this.missed = false;
    return missed;
  }

  /** False for a number that is not news. */
  private count(sequence: number): boolean {
    const isFirst = this.lastSequence === 0;
    if (this.lineIsNew && sequence <= this.lastSequence) this.lastSequence = 0;
    this.lineIsNew = false;
    if (sequence <= this.lastSequence) return false;
    if (!isFirst && sequence > this.lastSequence + 1) this.missed = true;
    this.lastSequence = sequence;
    return true;
  }
}

import { BehaviorSubject } from 'rxjs';
import { ago } from '../host/ago.ts';

export type CallBusyState = 'free' | 'ringing' | 'inCall';

const justNow = 1_500;
/** Whoever is told later has seen it end. */
const isToldWithin = 5_000;

/**
 * One call at a time: whether there is one, and which. `OngoingCall` alone says so, and whatever a call depends on itself,
 * as `turnOf` does, reads it here.
 */
export class ActiveCallGuard {
  static readonly instance = new ActiveCallGuard();

  readonly busy = new BehaviorSubject<CallBusyState>('free');
  callId: string | null = null;
  private goneAt = Number.NEGATIVE_INFINITY;
  /** The same, or when they had heard of it. */
  private endedAt = Number.NEGATIVE_INFINITY;
  /** They are being told where they are now. Until they have heard it, they know nothing of the end. */
  private words: Promise<boolean> | null = null;

  get canStartCall(): boolean {
    return this.busy.value === 'free';
  }

  ringing(callId: string): void {
    this.hold(callId, 'ringing');
  }

  connected(callId: string): void {
    this.hold(callId, 'inCall');
  }

  /** Whoever taps the screen so soon after it wants to answer or to hang up. */
  get hasJustGone(): boolean {
    return this.canStartCall && ago(this.goneAt) < justNow;
  }

  /** The same for a button that is pressed without a look: there, nobody knows of the end before they are told. */
  get hasJustEnded(): boolean {
    return this.canStartCall && (this.words !== null || ago(this.endedAt) < justNow);
  }

  /** `words` give true once they were said to their end. */
  async isTold(words: Promise<boolean>): Promise<void> {
    if (ago(this.endedAt) > isToldWithin) return;
    this.words = words;
    const wereHeard = await words;
    if (this.words !== words) return;
    this.words = null;
    if (wereHeard) this.endedAt = Date.now();
  }

  /** Whoever has pressed in vain knows by now. */
  endIsKnown(): void {
    this.words = null;
  }

  /** The end of another call changes nothing. */
  ended(callId: string): void {
    if (this.callId !== callId) return;
    this.endIsKnown();
    this.goneAt = Date.now();
    this.endedAt = this.goneAt;
    this.reset();
  }

  reset(): void {
    this.hold(null, 'free');
  }

  private hold(callId: string | null, state: CallBusyState): void {
    this.callId = callId;
    if (this.busy.value !== state) this.busy.next(state);
  }
}

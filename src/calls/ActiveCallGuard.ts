import { BehaviorSubject } from 'rxjs';
import { ago } from '../host/ago.ts';

export type CallBusyState = 'free' | 'ringing' | 'inCall';

const justNow = 1_500;

/**
 * One call at a time: whether there is one, and which. `OngoingCall` alone says so, and whatever a call depends on itself,
 * as `turnOf` does, reads it here.
 */
export class ActiveCallGuard {
  static readonly instance = new ActiveCallGuard();

  readonly busy = new BehaviorSubject<CallBusyState>('free');
  callId: string | null = null;
  private endedAt = Number.NEGATIVE_INFINITY;

  get canStartCall(): boolean {
    return this.busy.value === 'free';
  }

  get shouldOfferAnswer(): boolean {
    return this.busy.value === 'ringing';
  }

  ringing(callId: string): void {
    this.hold(callId, 'ringing');
  }

  connected(callId: string): void {
    this.hold(callId, 'inCall');
  }

  /** Whoever presses a button so soon after it wants to answer or to hang up, and doesn't know yet that it is over. */
  get hasJustEnded(): boolean {
    return this.canStartCall && ago(this.endedAt) < justNow;
  }

  /** The end of another call changes nothing. */
  ended(callId: string): void {
    if (this.callId !== callId) return;
    this.endedAt = Date.now();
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

import { BehaviorSubject } from 'rxjs';

export type CallBusyState = 'free' | 'ringing' | 'inCall';

/** One call at a time: whether there is one, and which. */
export class ActiveCallGuard {
  static readonly instance = new ActiveCallGuard();

  readonly busy = new BehaviorSubject<CallBusyState>('free');
  callId: string | null = null;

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

  /** The end of another call changes nothing. */
  ended(callId: string): void {
    if (this.callId === null || this.callId === callId) this.reset();
  }

  reset(): void {
    this.hold(null, 'free');
  }

  private hold(callId: string | null, state: CallBusyState): void {
    this.callId = callId;
    if (this.busy.value !== state) this.busy.next(state);
  }
}

import { BehaviorSubject } from 'rxjs';
import { CustomerCallService } from './CustomerCallService.ts';
import { CallState } from './records/CallState.ts';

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

  /**
   * Asks the server. A ring of which nothing can be learnt counts as over, or it would block all later calls. A call
   * that is up does not: its microphone is open, and the person can hang up.
   */
  async stillBusy(): Promise<boolean> {
    const { callId } = this;
    if (this.canStartCall) return false;
    if (!callId?.trim()) this.reset();
    else {
      const call = await new CustomerCallService().state(callId);
      if (call ? CallState.isOver(call) : this.shouldOfferAnswer) this.ended(callId);
    }
    return !this.canStartCall;
  }

  private hold(callId: string | null, state: CallBusyState): void {
    this.callId = callId;
    if (this.busy.value !== state) this.busy.next(state);
  }
}

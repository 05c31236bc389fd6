import { BehaviorSubject } from 'rxjs';
import { ForWhoeverLeft } from '../visit/ForWhoeverLeft.ts';
import type { GuestPass } from './GuestPass.ts';

/** The guest visit of this run of the app. It never outlives the run, whatever is stored. */
class OneGuestVisit {
  /** The terms of the visit, as long as it lasts. */
  readonly live = new BehaviorSubject<GuestPass | null>(null);
  isLive = false;
  /** What a guest sign-in brought, for the visit that is about to begin. */
  pendingPass: GuestPass | null = null;
  /** Set before the visit ends, when the guest asked to leave. */
  leftByChoice = false;

  private readonly last = new ForWhoeverLeft<{ pass: GuestPass | null }>(120_000);

  get pass(): GuestPass | null {
    return this.live.value;
  }

  began(): void {
    this.isLive = true;
    this.last.take();
    this.leftByChoice = false;
    this.live.next(this.pendingPass);
    this.pendingPass = null;
  }

  ended(): void {
    if (this.isLive) this.last.say({ pass: this.pass });
    this.isLive = false;
    this.live.next(null);
  }

  /** A sentence about the visit that has just ended. */
  get endedNotice(): string | null {
    const last = this.last.value;
    if (!last) return null;
    const where = last.pass?.branchName ? ` to ${last.pass.branchName}` : '';
    return this.leftByChoice
      ? `You have left your guest visit${where}. Thanks for visiting.`
      : `Your guest visit${where} has ended. Join again as a guest, or sign in if you have an account.`;
  }

  /** The same sentence, once. */
  takeEndedNotice(): string | null {
    const { endedNotice } = this;
    this.last.take();
    this.leftByChoice = false;
    return endedNotice;
  }
}

export const GuestVisit = new OneGuestVisit();

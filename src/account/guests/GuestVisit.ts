import { BehaviorSubject } from 'rxjs';
import { isLocked, withLock } from '../../storage/withLock.ts';
import type { GuestPass } from './GuestPass.ts';

const noticeFor = 120_000;
/** Held by the window with the guest in it, as long as the visit lasts. */
const lock = 'guest_visit';

/** The guest visit of this run of the app. It never outlives the run, whatever is stored. */
class OneGuestVisit {
  /** The terms of the visit, as long as it lasts. */
  readonly live = new BehaviorSubject<GuestPass | null>(null);
  isLive = false;
  /** What a guest sign-in brought, for the visit that is about to begin. */
  pendingPass: GuestPass | null = null;
  /** Set before the visit ends, when the guest asked to leave. */
  leftByChoice = false;

  private letGo = () => {};
  private last: { pass: GuestPass | null; endedAt: number } | null = null;

  get pass(): GuestPass | null {
    return this.live.value;
  }

  /** Whether another window of the app has a guest. What is stored of the visit is no remainder then. */
  async isLiveElsewhere(): Promise<boolean> {
    return !this.isLive && (await isLocked(lock));
  }

  began(): void {
    this.letGo();
    const isOver = new Promise<void>((resolve) => {
      this.letGo = resolve;
    });
    void withLock(lock, () => isOver);
    this.isLive = true;
    this.last = null;
    this.leftByChoice = false;
    this.live.next(this.pendingPass);
    this.pendingPass = null;
  }

  ended(): void {
    if (this.isLive) this.last = { pass: this.pass, endedAt: Date.now() };
    this.isLive = false;
    this.letGo();
    this.live.next(null);
  }

  /** A sentence about the visit that has just ended, once. */
  takeEndedNotice(): string | null {
    const { last, leftByChoice } = this;
    this.last = null;
    this.leftByChoice = false;
    if (!last || Date.now() - last.endedAt > noticeFor) return null;
    const where = last.pass?.branchName ? ` to ${last.pass.branchName}` : '';
    return leftByChoice
      ? `You have left your guest visit${where}. Thanks for visiting.`
      : `Your guest visit${where} has ended. Join again as a guest, or sign in if you have an account.`;
  }
}

export const GuestVisit = new OneGuestVisit();

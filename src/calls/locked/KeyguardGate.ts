import { BehaviorSubject, merge, Subscription, skip } from 'rxjs';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { overKeyguardChannel } from '../../host/channels/overKeyguardChannel.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';

/** How long an app that has just come up on a locked phone has, to learn what it was woken for. */
const grace = 20_000;
const readsEvery = 700;

const { locked } = ThePhoneIsLocked.instance;
const { busy } = ActiveCallGuard.instance;

/** Tells the phone whether the app's window may show over the lock screen. */
export class KeyguardGate {
  /** A call rings or an invitation stands, whether or not its page is there yet. */
  readonly isRinging = new BehaviorSubject(false);

  private readonly isARingWrittenDown: () => boolean;
  /** From then on the guard knows better than what another copy of the app wrote. */
  private hasSeenACall = false;
  private lastWish: boolean | null = null;
  private graceTimer: ReturnType<typeof setTimeout> | undefined;
  private readTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(isARingWrittenDown: () => boolean) {
    this.isARingWrittenDown = isARingWrittenDown;
  }

  start(): Subscription {
    const running = new Subscription(() => {
      clearTimeout(this.graceTimer);
      clearTimeout(this.readTimer);
      this.wish(false);
    });
    const changes = merge(locked.pipe(skip(1)), busy.pipe(skip(1)), LockSafeSurfaces.depth.pipe(skip(1)));
    running.add(changes.subscribe(() => this.decide()));
    running.add(appLifecycle.subscribe(() => this.decide({ afresh: true })));
    return running;
  }

  private decide({ afresh = false } = {}): void {
    clearTimeout(this.graceTimer);
    if (afresh) this.lastWish = null;
    const isSafe = this.look();
    if (!isSafe && afresh && locked.value) this.graceTimer = setTimeout(() => this.decide(), grace);
    else this.wish(isSafe);
  }

  /** Whether something shows that anybody may see. No event tells that a ring was written down, or has grown old. */
  private look(): boolean {
    clearTimeout(this.readTimer);
    this.hasSeenACall ||= busy.value !== 'free';
    const isRinging = busy.value === 'ringing' || (!this.hasSeenACall && this.isARingWrittenDown());
    if (isRinging !== this.isRinging.value) this.isRinging.next(isRinging);
    const hasAPage = LockSafeSurfaces.depth.value > 0;
    const isSafe = isRinging || hasAPage;
    if (!hasAPage && locked.value && appLifecycle.value === 'resumed') {
      this.readTimer = setTimeout(() => this.look() !== isSafe && this.decide(), readsEvery);
    }
    return isSafe;
  }

  private wish(mayShow: boolean): void {
    if (mayShow === this.lastWish) return;
    this.lastWish = mayShow;
    void (mayShow ? overKeyguardChannel.allow() : overKeyguardChannel.refuse());
  }
}

import {
  BehaviorSubject,
  defer,
  filter,
  first,
  merge,
  repeat,
  type Subscription,
  switchMap,
  takeUntil,
} from 'rxjs';
import { appLifecycle } from './appLifecycle.ts';
import { keyguardChannel } from './channels/keyguardChannel.ts';
import { inAndroidHost } from './inAndroidHost.ts';

/** Never true in a browser, which can't know. */
export class ThePhoneIsLocked {
  static readonly instance = new ThePhoneIsLocked();

  readonly locked = new BehaviorSubject(false);
  private hasSaid = false;

  /** `locked` begins with false, and is asked anew as the app comes to the front. This waits for the answer. */
  get isSurelyOpen(): boolean {
    return this.hasSaid && !this.locked.value;
  }

  /**
   * Asks now and whenever the app comes back, until a phone that is late has answered. A change that it tells meanwhile is
   * newer than the answer.
   */
  start(): Subscription {
    const { locked: told, isLocked } = keyguardChannel;
    const asked = appLifecycle.pipe(
      filter((state, index) => index === 0 || state === 'resumed'),
      switchMap(() => {
        // A browser has no more to say.
        this.hasSaid = !inAndroidHost;
        return defer(isLocked).pipe(
          repeat(),
          first((answer) => answer !== null),
          takeUntil(told),
        );
      }),
    );
    return merge(told, asked).subscribe((locked) => {
      this.hasSaid = true;
      if (locked !== this.locked.value) this.locked.next(locked);
    });
  }
}

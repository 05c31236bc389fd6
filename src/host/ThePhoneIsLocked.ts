import { BehaviorSubject, filter, from, merge, type Subscription, switchMap, takeUntil } from 'rxjs';
import { appLifecycle } from './appLifecycle.ts';
import { keyguardChannel } from './channels/keyguardChannel.ts';

/** Never true in a browser, which can't know. */
export class ThePhoneIsLocked {
  static readonly instance = new ThePhoneIsLocked();

  readonly locked = new BehaviorSubject(false);

  /** Asks now and whenever the app comes back; a change that the phone tells meanwhile is newer than the answer. */
  start(): Subscription {
    const { locked: told, isLocked } = keyguardChannel;
    const asked = appLifecycle.pipe(
      filter((state, index) => index === 0 || state === 'resumed'),
      switchMap(() => from(isLocked()).pipe(takeUntil(told))),
    );
    return merge(told, asked).subscribe((locked) => {
      if (locked !== null && locked !== this.locked.value) this.locked.next(locked);
    });
  }
}

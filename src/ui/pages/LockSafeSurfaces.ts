import { BehaviorSubject, filter, merge, take, timer } from 'rxjs';

const longestHandOver = 20_000;

export interface LockSafeHandOver {
  done(): void;
}

const depth = new BehaviorSubject(0);
const arrivals = new BehaviorSubject(0);
const handingOver = new BehaviorSubject(0);
const covering = new BehaviorSubject(0);

const move = (count: BehaviorSubject<number>, by: number) => count.next(Math.max(0, count.value + by));

/** Counts the pages that anybody may see on a locked phone: a call, an invitation, an SOS. They `useLockSafeScreen`. */
export const LockSafeSurfaces = {
  /** Those that are open or about to be. */
  depth,
  handingOver,
  /** Those that are on top and have come in altogether. */
  covering,

  enter(): void {
    move(depth, 1);
    move(arrivals, 1);
  },

  leave: (): void => move(depth, -1),

  /** Until the function that it gives is called. */
  cover(): () => void {
    move(covering, 1);
    return () => move(covering, -1);
  },

  /** For the moment before a page opens. It ends by itself when that page comes, or never does. */
  handOver(atMost = longestHandOver): LockSafeHandOver {
    move(depth, 1);
    move(handingOver, 1);
    const before = arrivals.value;
    const waiting = merge(arrivals.pipe(filter((now) => now > before)), timer(atMost))
      .pipe(take(1))
      .subscribe();
    waiting.add(() => {
      move(handingOver, -1);
      LockSafeSurfaces.leave();
    });
    return { done: () => waiting.unsubscribe() };
  },
};

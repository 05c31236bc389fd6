import { filter, type Subscription, skip } from 'rxjs';
import { AccountVisit } from '../visit/AccountVisit.ts';

let following: Subscription | undefined;

/** Nobody stays on a channel without being signed in, or as the person who was in before. */
export const LeaveTheChannelWhenSignedOut = {
  follow(leave: () => void): void {
    LeaveTheChannelWhenSignedOut.stop();
    following = AccountVisit.current
      .pipe(
        skip(1),
        filter((visit) => !visit),
      )
      .subscribe(() => leave());
  },

  stop(): void {
    following?.unsubscribe();
    following = undefined;
  },
};

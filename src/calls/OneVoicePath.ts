import { BehaviorSubject } from 'rxjs';
import { notBuiltYet } from '../notBuiltYet.ts';

/** Keeps a call and a talk channel from holding the voice at the same time. Not there yet: there are no calls. */
export const OneVoicePath = {
  instance: {
    /** The person has hung up to go on a channel, so the one that they left for the call is not offered back. */
    forgetTheChannelLeftForACall(): void {
      notBuiltYet('calls');
    },
  },
};

/** The id of the channel that somebody was invited to and has agreed to join. The talk screen takes it. */
export const pendingChannelJoin = new BehaviorSubject<string | null>(null);

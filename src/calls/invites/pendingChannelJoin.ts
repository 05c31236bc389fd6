import { BehaviorSubject } from 'rxjs';

/** The id of the channel that somebody was invited to and has agreed to join. The talk screen takes it. */
export const pendingChannelJoin = new BehaviorSubject<string | null>(null);

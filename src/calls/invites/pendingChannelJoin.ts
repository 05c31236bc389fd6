import { BehaviorSubject } from 'rxjs';

/** The id of the channel that somebody was invited to and has agreed to join. `ChannelTuning` takes it. */
export const pendingChannelJoin = new BehaviorSubject<string | null>(null);

import { BehaviorSubject } from 'rxjs';

export interface ChannelJoin {
  /** The channel's id. */
  readonly id: string;
  /** Ends the call that they are in, as they have agreed, once the channel is found. */
  readonly endTheCall?: (() => void) | null;
}

/** The channel that somebody was invited to, or has picked, and has agreed to join. `ChannelTuning` takes it. */
export const pendingChannelJoin = new BehaviorSubject<ChannelJoin | null>(null);

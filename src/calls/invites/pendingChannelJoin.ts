import { BehaviorSubject } from 'rxjs';

export interface ChannelJoin {
  /** The channel's. */
  readonly id: string;
  /** They have agreed to that. It goes on until the channel is found. */
  readonly endTheCall?: (() => void) | null;
}

/** The channel that somebody was invited to, or has picked, and has agreed to join. `ChannelTuning` takes it. */
export const pendingChannelJoin = new BehaviorSubject<ChannelJoin | null>(null);

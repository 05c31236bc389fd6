import type { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { ChannelLink } from '../../channel/bloc/nextChannelLink.ts';

export interface TuningState {
  /** In the server's order. */
  readonly channels: readonly ChannelEntity[];
  readonly isLoading: boolean;
  readonly failure: string | null;
  /** The channel that the dial stands on, by its name and its id; empty for none. */
  readonly selected: string;
  readonly selectedId: string;
  readonly link: ChannelLink;
}

export const TuningState = {
  isJoined: ({ link }: Pick<TuningState, 'link'>): boolean =>
    link === 'onTheChannel' || link === 'reconnecting',

  /** Until then, nobody knows which channels are open to them. */
  isKnown: ({ isLoading, failure }: TuningState): boolean => !isLoading && !failure,
};

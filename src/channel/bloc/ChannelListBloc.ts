import { BehaviorSubject } from 'rxjs';
import type { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { Failure } from '../../account/failure.ts';
import type { GetAllChannelsUseCase } from '../list/GetAllChannelsUseCase.ts';

export interface ChannelListState {
  readonly isLoading: boolean;
  /** As they were read last; a failure leaves them standing. */
  readonly channels: readonly ChannelEntity[];
  readonly failure: Failure | null;
}

/** Not the same as a list without channels. */
export const notReadYet: ChannelListState = { isLoading: false, channels: [], failure: null };

/** Also when that failed. */
export const isRead = (list: ChannelListState): boolean => list !== notReadYet && !list.isLoading;

/** The person's channels, for the whole signed-in app. */
export class ChannelListBloc {
  readonly state = new BehaviorSubject<ChannelListState>(notReadYet);

  private readonly getAllChannels: GetAllChannelsUseCase;
  private lastQuestion = 0;

  constructor(getAllChannels: GetAllChannelsUseCase) {
    this.getAllChannels = getAllChannels;
  }

  async loadChannelList(): Promise<void> {
    const question = ++this.lastQuestion;
    this.state.next({ ...this.state.value, isLoading: true, failure: null });
    const answer = await this.getAllChannels.execute();
    // The answer to an earlier question may know less.
    if (question !== this.lastQuestion) return;
    const { channels } = this.state.value;
    this.state.next({
      isLoading: false,
      channels: answer.ok ? answer.value : channels,
      failure: answer.ok ? null : answer.failure,
    });
  }

  close(): void {
    this.state.complete();
  }

  /** The next person has channels of their own; an answer on its way is for the one who left. */
  forget(): void {
    this.lastQuestion++;
    this.state.next(notReadYet);
  }
}

import { BehaviorSubject } from 'rxjs';
import type { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { Failure } from '../../account/failure.ts';
import { quietly } from '../../network/quietly.ts';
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

/** Where the server takes long to answer, the talk tab shows the channels of last time. */
const storedStandInAfter = 3000;

/** The person's channels, for the whole signed-in app. */
export class ChannelListBloc {
  readonly state = new BehaviorSubject<ChannelListState>(notReadYet);

  private readonly getAllChannels: Pick<GetAllChannelsUseCase, 'execute'>;
  private readonly storedChannels: () => Promise<readonly ChannelEntity[]>;
  private lastQuestion = 0;

  constructor(
    getAllChannels: Pick<GetAllChannelsUseCase, 'execute'>,
    storedChannels: () => Promise<readonly ChannelEntity[]>,
  ) {
    this.getAllChannels = getAllChannels;
    this.storedChannels = storedChannels;
  }

  async loadChannelList(): Promise<void> {
    const question = ++this.lastQuestion;
    const { channels } = this.state.value;
    this.state.next({ isLoading: true, channels, failure: null });
    const late = setTimeout(() => quietly(() => this.showTheStored(question)), storedStandInAfter);
    const answer = await this.getAllChannels.execute();
    clearTimeout(late);
    // The answer to an earlier question may know less.
    if (question !== this.lastQuestion) return;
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

  /** A line may take the question and bring no answer for long. */
  private async showTheStored(question: number): Promise<void> {
    if (this.state.value.channels.length > 0) return;
    const channels = await this.storedChannels();
    const { isLoading } = this.state.value;
    if (question === this.lastQuestion && isLoading) this.state.next({ isLoading, channels, failure: null });
  }
}

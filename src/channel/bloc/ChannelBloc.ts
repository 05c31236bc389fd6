/*
 * Keeps the list of channels as one observable state, read through a use case when a page asks and
 * again whenever a live action that can alter the list comes in. Both ways end in the same private
 * read, which numbers its questions so that just the latest one may change the state. Call close
 * when done: it ends the subscription made in the constructor and completes the state.
 */
import { BehaviorSubject, type Subscription } from 'rxjs';
import type { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { LiveStateAction } from '../../account/LiveStateChange.ts';
import type { GetAllChannelsUseCase } from '../list/GetAllChannelsUseCase.ts';
import type { LiveStateService } from '../live/LiveStateService.ts';

export type ChannelState =
  | { kind: 'ChannelInitial' }
  | { kind: 'ChannelLoading' }
  | { kind: 'ChannelLoaded'; channels: readonly ChannelEntity[] }
  | { kind: 'ChannelEmpty' }
  | { kind: 'ChannelError'; message: string };

const actionsThatMoveChannels: readonly LiveStateAction[] = [
  'channelGained',
  'channelLost',
  'channelUpdated',
  'accountUpdated',
  'refillNeeded',
];

/** The channels to choose from. They follow the server while the page that shows them is open. */
export class ChannelBloc {
  readonly state = new BehaviorSubject<ChannelState>({ kind: 'ChannelInitial' });

  private readonly getAllChannels: GetAllChannelsUseCase;
  private readonly following: Subscription;
  private lastQuestion = 0;

  constructor(getAllChannels: GetAllChannelsUseCase, liveState: Pick<LiveStateService, 'changes'>) {
    this.getAllChannels = getAllChannels;
    this.following = liveState.changes.subscribe(({ action }) => {
      if (actionsThatMoveChannels.includes(action)) void this.read();
    });
  }

  async loadChannels(): Promise<void> {
    // This replaces a list already on show, so a failure of this read ends in ChannelError, unlike
    // a failure after a live action.
    this.state.next({ kind: 'ChannelLoading' });
    await this.read();
  }

  close(): void {
    this.following.unsubscribe();
    this.state.complete();
  }

  private async read(): Promise<void> {
    // Reads may overlap: if question 1 answers after question 2 was asked, 1 is no longer the last
    // and its answer or failure is dropped.
    const question = ++this.lastQuestion;
    const channels = await this.getAllChannels.execute();
    // The answer to an earlier question may know less.
    if (question !== this.lastQuestion) return;
    if (channels.ok) {
      const { value } = channels;
      this.state.next(value.length ? { kind: 'ChannelLoaded', channels: value } : { kind: 'ChannelEmpty' });
    } else if (this.state.value.kind !== 'ChannelLoaded') {
      this.state.next({ kind: 'ChannelError', message: channels.failure.message });
    }
  }
}

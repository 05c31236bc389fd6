/*
 * Holds which channel the dial stands on, and keeps that choice in step with the stored
 * preferences. WayBack and WayToAChannel work on one shared instance: they read the dial through
 * `name`, `entity` and `find`, and write through `select` and `change`. A choice goes into the
 * state first and then into the store, from which the next instance starts. Closing `following`
 * ends the subscriptions added to it and silences refusals.
 */
import { BehaviorSubject, Subscription } from 'rxjs';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import type { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import type { turnOf, turnsOf } from '../../calls/interruptions/turnOf.ts';
import type { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import type { AppToastIcon } from '../../ui/toasts/AppNotifications.ts';
import { ToastUtils } from '../../ui/toasts/ToastUtils.ts';
import type { channelQuestions } from '../channelQuestions.tsx';
import type { TuningState } from './TuningState.ts';

export interface TuningServices {
  /** Whose channel it is. */
  readonly scopeId: string;
  readonly store: SharedPrefsStorageService;
  readonly list: Pick<ChannelListBloc, 'state'>;
  readonly session: Pick<
    SocketBloc,
    | 'state'
    | 'channelLink'
    | 'ownSos'
    | 'whileTheySetOut'
    | 'goTo'
    | 'lookForTheChannel'
    | 'keepTheAppAwake'
    | 'channelIsRenamed'
    | 'restoreJoinedSession'
    | 'leave'
  >;
  readonly remote: Pick<CustomerAuthRemoteDataSource, 'reportConnectAction'>;
  readonly questions: typeof channelQuestions;
  /**
   * WayBack listens to `turnsOf` for its moment, and goes back only while `turnOf` answers 'now'.
   */
  readonly turns: { readonly turnOf: typeof turnOf; readonly turnsOf: typeof turnsOf };
  readonly permissions?: Pick<typeof PlatformPermissions, 'status' | 'request' | 'openSettings'>;
}

/** The channel that the dial stands on. The parts of the tuning share it. */
export class TunedChannel {
  readonly services: TuningServices;
  /**
   * WayBack puts the list's news in here, WayToAChannel the link, and `select` the dial's name and
   * id.
   */
  readonly state: BehaviorSubject<TuningState>;
  /** Ends with the account's visit. */
  readonly following = new Subscription();

  constructor(services: TuningServices) {
    this.services = services;
    this.state = new BehaviorSubject<TuningState>({
      channels: [],
      isLoading: true,
      failure: null,
      selected: '',
      selectedId: '',
      link: services.session.channelLink.value,
    });
    // `stored` reads `this.services`, so that must be set before. The dial stands where it was
    // left even while `channels` is still empty.
    this.change({
      selected: this.stored('active_channel_name'),
      selectedId: this.stored('active_channel_id'),
    });
  }

  get name(): string {
    return this.state.value.selected.trim();
  }

  /** As the list has it. Undefined where it is not open to the person. */
  get entity(): ChannelEntity | undefined {
    return this.find({ id: this.state.value.selectedId, name: this.name });
  }

  /** By its id first: it may have another name by now. */
  find({ id, name = '' }: { id: string; name?: string }): ChannelEntity | undefined {
    // With id '7' and name 'North', a joinable channel 7 now called 'South' wins over another one
    // called 'North'. The name counts only where no id fits.
    const open = this.state.value.channels.filter(ChannelEntity.canJoinForPtt);
    return (
      open.find((channel) => ChannelEntity.pttChannelId(channel) === id) ??
      open.find((channel) => channel.name.trim() === name.trim())
    );
  }

  /** The session asks for the stored one. */
  select(channel: ChannelEntity): void {
    const { store, session } = this.services;
    const { selected, selectedId } = this.state.value;
    const room = ChannelEntity.pttChannelId(channel) ?? '';
    // Choosing the same channel again emits nothing to the subscribers.
    if (channel.name !== selected || room !== selectedId) {
      this.change({ selected: channel.name, selectedId: room });
    }
    // Without a room id, the stored id stays as it was.
    if (room && room !== this.stored('active_channel_id')) {
      void store.setStringValue('active_channel_id', room);
    }
    if (channel.name !== this.stored('active_channel_name')) {
      void store.setStringValue('active_channel_name', channel.name);
      // The same room under a new name: the session is told of the name and need not join again.
      if (room === joinedChannelId(store)) session.channelIsRenamed();
    }
  }

  /** Where the dial had been turned already, and they stay. */
  showWhereTheyAre(): void {
    const room = joinedChannelId(this.services.store);
    // Without a joined room, or with one that the list doesn't offer, the dial stays put.
    const channel = room && this.find({ id: room });
    if (channel) this.select(channel);
  }

  refuse(why: string, icon: AppToastIcon): false {
    if (!this.following.closed) ToastUtils.showCustomPositionedToast(why, icon);
    return false;
  }

  stored(key: PlainKey): string {
    // A missing value and a blank one both come out as ''.
    return this.services.store.getStringValue(key)?.trim() ?? '';
  }

  change(change: Partial<TuningState>): void {
    // Subscribers run before this returns, and fields left out keep their value.
    this.state.next({ ...this.state.value, ...change });
  }
}

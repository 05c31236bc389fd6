/*
 * Holds a name and a channel in one observable state until `join` checks both and hands the
 * channel on through `pendingChannelJoin`. The name starts from the stored `display_name`, and
 * each loaded list may move the choice. The constructor already follows the list, `open` starts
 * the loading, and after `close` no list reaches the state any more. A refusal shows a toast and
 * leaves the state as it was.
 */
import { BehaviorSubject, type Subscription } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import type { ChannelBloc } from '../channel/bloc/ChannelBloc.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

export interface ChannelSelectionState {
  readonly name: string;
  readonly channel: ChannelEntity | null;
}

interface ChannelSelectionServices {
  store: SharedPrefsStorageService;
  channels: ChannelBloc;
  /** The talk screen shows how it goes. */
  onChosen: () => void;
}

/** Somebody picks a channel, and the name by which it will know them. They come there as by an invitation. */
export class ChannelSelection {
  readonly state: BehaviorSubject<ChannelSelectionState>;

  private readonly services: ChannelSelectionServices;
  private readonly following: Subscription;

  constructor(services: ChannelSelectionServices) {
    this.services = services;
    const { store, channels } = services;
    this.state = new BehaviorSubject<ChannelSelectionState>({
      name: store.getStringValue('display_name') ?? '',
      channel: null,
    });
    // `state` must exist by now: a list that is already loaded can arrive during `subscribe`, and
    // `keepAChannelChosen` reads the state.
    this.following = channels.state.subscribe((list) => {
      if (list.kind === 'ChannelLoaded') this.keepAChannelChosen(list.channels);
    });
  }

  open(): void {
    void this.services.channels.loadChannels();
  }

  close(): void {
    this.following.unsubscribe();
    this.services.channels.close();
  }

  setName(name: string): void {
    this.change({ name });
  }

  choose(channel: ChannelEntity): void {
    if (ChannelEntity.canJoinForPtt(channel)) this.change({ channel });
    else AppNotifications.instance.error(t('ptt.channelDenied'));
  }

  /** Says what is missing, if anything. */
  join(): 'name' | 'channel' | null {
    const { store, onChosen } = this.services;
    const { channel } = this.state.value;
    // Trimmed only here, so that spaces can be typed on the way: ` Ada L. ` is stored as `Ada L.`.
    const name = this.state.value.name.trim();
    if (!name) return this.refuse('name', t('auth.nameRequired'));
    if (!channel) return this.refuse('channel', t('channel.chooseChannel'));
    const room = ChannelEntity.pttChannelId(channel);
    if (!room) return this.refuse('channel', t('ptt.channelDenied'));
    void CustomerAccountScope.writeForActiveAccount(store, 'display_name', name);
    // Set before `onChosen`, so that the screen it leads to finds the channel waiting.
    pendingChannelJoin.next({ id: room });
    onChosen();
    return null;
  }

  /**
   * The type parameter keeps the literal, so `join` can return the result as it is.
   */
  private refuse<Missing extends string>(missing: Missing, why: string): Missing {
    AppNotifications.instance.error(why);
    return missing;
  }

  /** The list is read anew whenever the server changes something: nobody may end up on another channel by that. */
  private keepAChannelChosen(channels: readonly ChannelEntity[]): void {
    const { channel } = this.state.value;
    const same = channels.find((one) => channel && one.serverChannelId === channel.serverChannelId);
    const kept = same && ChannelEntity.canJoinForPtt(same) ? same : undefined;
    // If c3 was chosen and is missing, a locked c1 followed by an open c2 gives c2. A locked c1
    // alone gives c1, which `choose` would refuse, and an empty list gives null.
    this.change({ channel: kept ?? channels.find(ChannelEntity.canJoinForPtt) ?? channels[0] ?? null });
  }

  private change(change: Partial<ChannelSelectionState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

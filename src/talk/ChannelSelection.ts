import { BehaviorSubject, type Subscription, skip } from 'rxjs';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import type { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import type { ChannelBloc } from '../channel/bloc/ChannelBloc.ts';
import type { SocketBloc, SocketState } from '../channel/bloc/SocketBloc.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { AudioModeReset } from './AudioModeReset.ts';
import type { channelQuestions } from './channelQuestions.tsx';
import { mayTakeTheVoiceFromACall } from './mayTakeTheVoiceFromACall.ts';
import { mayUseTheMicrophone } from './mayUseTheMicrophone.ts';
import { isOnlySlow } from './tuning/isOnlySlow.ts';

export interface ChannelSelectionState {
  readonly name: string;
  readonly channel: ChannelEntity | null;
  readonly isJoining: boolean;
}

interface ChannelSelectionServices {
  store: SharedPrefsStorageService;
  channels: ChannelBloc;
  session: Pick<SocketBloc, 'state' | 'goTo' | 'leave'>;
  questions: Pick<typeof channelQuestions, 'endTheCall'>;
  permissions?: Pick<typeof PlatformPermissions, 'status' | 'request' | 'openSettings'>;
  onJoined: () => void;
}

const joinTakesAtMost = 12_000;
const onTheWay: readonly SocketState['kind'][] = ['SocketConnecting', 'SocketJoining'];

/** What an earlier visit to a channel may have left behind. */
const leftovers: readonly PlainKey[] = ['room_name', 'socket_id', 'BackgroundService'];

/** Somebody picks a channel, and the name by which it will know them. */
export class ChannelSelection {
  readonly state: BehaviorSubject<ChannelSelectionState>;

  private readonly services: ChannelSelectionServices;
  private readonly following: Subscription;
  private timeout: ReturnType<typeof setTimeout> | undefined;
  /** The way that this page has begun. */
  private hasSetOut = false;

  constructor(services: ChannelSelectionServices) {
    this.services = services;
    const { store, channels, session } = services;
    this.state = new BehaviorSubject<ChannelSelectionState>({
      name: store.getStringValue('display_name') ?? '',
      channel: null,
      isJoining: false,
    });
    this.following = channels.state.subscribe((list) => {
      if (list.kind === 'ChannelLoaded') this.keepAChannelChosen(list.channels);
    });
    this.following.add(session.state.pipe(skip(1)).subscribe((state) => this.hear(state)));
  }

  open(): void {
    const { store, channels } = this.services;
    void AudioModeReset.reset();
    for (const key of leftovers) void store.removeKey(key);
    void channels.loadChannels();
  }

  close(): void {
    this.following.unsubscribe();
    this.stopWaiting();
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
  async join(): Promise<'name' | 'channel' | 'microphone' | null> {
    const { store, session, permissions, questions } = this.services;
    const { channel, isJoining } = this.state.value;
    const name = this.state.value.name.trim();
    if (isJoining) return null;
    if (!name) return this.refuse('name', t('auth.nameRequired'));
    if (!channel) return this.refuse('channel', t('channel.chooseChannel'));
    const room = ChannelEntity.pttChannelId(channel);
    if (!room) return this.refuse('channel', t('ptt.channelDenied'));
    if (!(await mayTakeTheVoiceFromACall(channel.name, questions))) return null;
    const isWanted = () => !this.following.closed;
    const refused = 'permission.microphoneRequired';
    if (!(await mayUseTheMicrophone({ refused, isWanted, permissions }))) return 'microphone';
    // Another press may have been quicker while they were asked.
    if (!isWanted() || this.state.value.isJoining) return null;

    this.waitForTheChannel();
    await store.setStringValue('display_name', name);
    await store.setStringValue('active_channel_name', channel.name);
    if (!isWanted()) return null;
    this.hasSetOut = true;
    session.goTo(room, name);
    return null;
  }

  private refuse<Missing extends string>(missing: Missing, why: string): Missing {
    AppNotifications.instance.error(why);
    return missing;
  }

  private hear(state: SocketState): void {
    // The app may bring them back to their channel while they choose another one.
    if (!this.hasSetOut) return;
    switch (state.kind) {
      case 'SocketJoining':
        this.waitForTheChannel();
        break;
      case 'SocketJoinedRoom':
        this.stopWaiting();
        this.services.onJoined();
        break;
      case 'LeaveState':
      case 'SocketReconnecting':
        this.giveUp(t('channel.joinFailed'));
        break;
      case 'SocketError':
        this.giveUp(state.message);
        break;
    }
  }

  private waitForTheChannel(): void {
    clearTimeout(this.timeout);
    this.timeout = setTimeout(() => {
      if (isOnlySlow(this.services.session)) this.waitForTheChannel();
      else this.giveUp(t('channel.joinTimeout'));
    }, joinTakesAtMost);
    this.change({ isJoining: true });
  }

  private giveUp(why: string): void {
    this.stopWaiting();
    AppNotifications.instance.error(why);
  }

  private stopWaiting(): void {
    const { session } = this.services;
    const isOnTheWay = this.hasSetOut && onTheWay.includes(session.state.value.kind);
    clearTimeout(this.timeout);
    this.hasSetOut = false;
    this.change({ isJoining: false });
    // Nothing would go on with it, and the talk screen would wait for it for ever.
    if (isOnTheWay) session.leave();
  }

  /** The list is read anew whenever the server changes something: nobody may end up on another channel by that. */
  private keepAChannelChosen(channels: readonly ChannelEntity[]): void {
    const { channel } = this.state.value;
    const same = channels.find((one) => channel && one.serverChannelId === channel.serverChannelId);
    const kept = same && ChannelEntity.canJoinForPtt(same) ? same : undefined;
    this.change({ channel: kept ?? channels.find(ChannelEntity.canJoinForPtt) ?? channels[0] ?? null });
  }

  private change(change: Partial<ChannelSelectionState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

import { BehaviorSubject, Subscription, skip } from 'rxjs';
import LockIcon from '~icons/material-symbols/lock-outline';
import PersonIcon from '~icons/material-symbols/person-rounded';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import type { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../account/rights/whyAFeatureIsRefused.ts';
import type { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { OneVoicePath, offerChannelBack, type TalkChannelHooks } from '../calls/OneVoicePath.ts';
import { OngoingCall } from '../calls/OngoingCall.ts';
import { activeChannel } from '../channel/activeChannel.ts';
import { type ChannelListBloc, type ChannelListState, isRead } from '../channel/bloc/ChannelListBloc.ts';
import type { ChannelLink } from '../channel/bloc/nextChannelLink.ts';
import type { SocketBloc, SocketState } from '../channel/bloc/SocketBloc.ts';
import { channelToMoveToWhenTakenOff } from '../channel/list/channelToMoveToWhenTakenOff.ts';
import { leaveChannelThatWasTakenAway } from '../channel/list/leaveChannelThatWasTakenAway.ts';
import { quietly } from '../network/quietly.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications, type AppToastIcon } from '../ui/toasts/AppNotifications.ts';
import { ToastUtils } from '../ui/toasts/ToastUtils.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';
import { AudioModeReset } from './AudioModeReset.ts';
import type { channelQuestions } from './channelQuestions.tsx';
import { mayUseTheMicrophone } from './mayUseTheMicrophone.ts';
import { sayTheWayInIsClosed } from './sayTheWayInIsClosed.ts';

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
};

export interface ChannelTuningServices {
  readonly store: SharedPrefsStorageService;
  readonly list: Pick<ChannelListBloc, 'state'>;
  readonly session: Pick<
    SocketBloc,
    | 'state'
    | 'channelLink'
    | 'connectSocket'
    | 'joinChannel'
    | 'closeSocketForSwitch'
    | 'restoreJoinedSession'
    | 'leave'
  >;
  readonly remote: Pick<CustomerAuthRemoteDataSource, 'reportConnectAction'>;
  readonly questions: typeof channelQuestions;
  readonly permissions?: Pick<typeof PlatformPermissions, 'status' | 'request' | 'openSettings'>;
}

const joinTakesAtMost = 12_000;
/** The service must have noticed that the old connection is gone. */
const switchTakes = 900;
/** Channels that the person has asked for on other screens. */
const wishes = [pendingChannelJoin, offerChannelBack];

/** From the moment when the person sets out for a channel until they are on it, or it has come to nothing. */
interface Way {
  readonly leavesAnother: boolean;
  /** What to join as soon as there is a connection, once the session has been asked for one. */
  join?: { readonly room: string; readonly name: string; readonly timeout: ReturnType<typeof setTimeout> };
}

/** The channel that the dial of the talk screen stands on, and the person's way onto it and off it. */
export class ChannelTuning {
  readonly state: BehaviorSubject<TuningState>;

  private readonly services: ChannelTuningServices;
  private readonly following = new Subscription();
  /** Only the latest leads anywhere. */
  private way: Way | null = null;

  constructor(services: ChannelTuningServices) {
    this.services = services;
    this.state = new BehaviorSubject<TuningState>({
      channels: [],
      isLoading: true,
      failure: null,
      ...this.storedDial,
      link: services.session.channelLink.value,
    });
  }

  open(): void {
    const { list, session } = this.services;
    this.following.add(session.state.pipe(skip(1)).subscribe((state) => this.hear(state)));
    this.following.add(session.channelLink.subscribe(() => this.showTheLink()));
    this.following.add(CustomerAccountScope.restored.subscribe(() => this.change(this.storedDial)));
    this.following.add(list.state.subscribe((channels) => this.hearOfTheChannels(channels)));
    for (const wish of wishes) this.following.add(wish.subscribe(() => this.takeUp(wish)));
    OneVoicePath.instance.hooks = this.hooksForCalls();
    void session.restoreJoinedSession();
  }

  close(): void {
    this.following.unsubscribe();
    // Nothing would go on with it.
    if (this.way) this.disconnect();
  }

  /** Joins the channel with this id, or else the one that the dial stands on. */
  async connect(id?: string): Promise<void> {
    if (!AppPermissions.of(this.services.store).channelJoin) return sayTheWayInIsClosed();
    if (this.state.value.link === 'connecting') return;
    const channel = this.channelIn(this.state.value.channels, id);
    if (channel) this.select(channel);
    await this.setOut({ leavesAnother: false });
  }

  disconnect(): void {
    this.take(null);
    this.services.session.leave();
  }

  /** The dial came to rest on a channel. False when the person stays where they are. */
  async switchTo(channel: ChannelEntity): Promise<boolean> {
    if (!ChannelEntity.canJoinForPtt(channel)) return this.refuse(t('ptt.channelDenied'), LockIcon);
    if (channel.name.trim() === this.selected) return true;
    // Who is on a channel is asked whether they want to leave it.
    const isAskedLater = TuningState.isJoined(this.state.value);
    if (!isAskedLater && !(await this.services.questions.switchTo(channel.name))) return false;
    return this.pick(channel.name);
  }

  /** Somebody chose a channel by its name. False when they stay where they are. */
  async pick(name: string): Promise<boolean> {
    const channel = this.channelByName(name);
    if (!channel || this.following.closed) return false;
    const room = ChannelEntity.pttChannelId(channel);
    if (!room) return this.refuse(t('ptt.channelDenied'), LockIcon);

    const current = this.selected;
    const isChange = current !== channel.name.trim();
    // The channel may be gone by the time they have answered, and they want the other one all the same.
    const joins = this.state.value.link !== 'notOnAChannel';
    const { questions, session } = this.services;
    if (isChange && TuningState.isJoined(this.state.value)) {
      const mayLeave = await questions.leaveTheChannel(current || t('ptt.thisChannel'), channel.name);
      if (!mayLeave || this.following.closed) return false;
    }
    this.select(channel);
    if (!isChange) return true;
    AudioPlayerHelper.playChannelChg();
    if (joins) void this.setOut({ leavesAnother: session.channelLink.value !== 'notOnAChannel' });
    return true;
  }

  private get selected(): string {
    return this.state.value.selected.trim();
  }

  private async setOut({ leavesAnother }: { leavesAnother: boolean }): Promise<void> {
    if (this.following.closed) return;
    const { session } = this.services;
    const way: Way = { leavesAnother };
    this.take(way);
    if (leavesAnother) {
      session.closeSocketForSwitch();
      await new Promise((resolve) => setTimeout(resolve, switchTakes));
    }
    if (way !== this.way || (await this.join(way)) || way !== this.way) return;
    this.take(null);
    if (leavesAnother) session.leave();
  }

  private take(way: Way | null): void {
    clearTimeout(this.way?.join?.timeout);
    this.way = way;
    this.showTheLink();
  }

  /** False when something keeps the person from it; they have been told. */
  private async join(way: Way): Promise<boolean> {
    const isWanted = () => way === this.way;
    const { store, session, remote, permissions } = this.services;
    if (!this.selected) return this.refuse(t('ptt.chooseChannel'), WarningIcon);
    const decision = CustomerFeaturePolicySnapshot.fromPrefs(store).decision('webrtcPtt');
    if (!decision.allowed) return this.refuse(whyAFeatureIsRefused('webrtcPtt', decision), LockIcon);
    if (!(await this.mayTakeTheVoiceFromACall()) || !isWanted()) return false;

    if (!(await mayUseTheMicrophone({ refused: 'permission.microphoneConnect', isWanted, permissions }))) {
      void remote.reportConnectAction('voice', 'denied', { reasonCode: 'mic_permission' });
      return false;
    }
    if (!isWanted()) return false;
    const name = this.stored('display_name');
    if (!name) return this.refuse(t('ptt.chooseProfileName'), PersonIcon);
    const channel = this.channelIn(this.state.value.channels);
    const room = channel && ChannelEntity.pttChannelId(channel);
    if (!room) return this.refuse(t('ptt.channelDenied'), LockIcon);

    this.select(channel);
    // Else the session would take itself for joined.
    await quietly(() => store.removeKey('room_name'));
    await quietly(() => store.removeKey('socket_id'));
    if (!isWanted()) return false;
    way.join = { room, name, timeout: setTimeout(() => this.giveUp(t('ptt.notJoined')), joinTakesAtMost) };
    session.connectSocket();
    return true;
  }

  /** They ask the session, since a channel outlives this screen. One that is still being joined counts too. */
  private hooksForCalls(): TalkChannelHooks {
    return {
      isOnAChannel: () => this.way !== null || this.services.session.channelLink.value !== 'notOnAChannel',
      channelName: () => this.selected,
      channelId: () => this.state.value.selectedId || activeChannel(this.services.store),
      joinTheChannel: (id) => this.connect(id),
      leaveTheChannel: () => this.disconnect(),
    };
  }

  private async mayTakeTheVoiceFromACall(): Promise<boolean> {
    if (ActiveCallGuard.instance.canStartCall) return true;
    if (!(await this.services.questions.endTheCall(this.selected || t('ptt.aChannel')))) return false;
    OneVoicePath.instance.forgetTheChannelLeft();
    await OngoingCall.instance.hangUp();
    return true;
  }

  private hear(state: SocketState): void {
    const { way } = this;
    const join = way?.join;
    switch (state.kind) {
      case 'SocketConnected':
        if (join) this.services.session.joinChannel(join.room, join.name);
        break;
      case 'SocketJoinedRoom': {
        if (join) this.take(null);
        // The join may have come from a page that lies over this one.
        const channel = this.channelIn(this.state.value.channels, activeChannel(this.services.store));
        if (channel) this.select(channel);
        break;
      }
      case 'SocketError':
        if (join) this.giveUp(state.message);
        break;
      case 'LeaveState':
        // By the phone's notice, for example. A way that the session doesn't know of yet goes on.
        if (join || way?.leavesAnother) this.take(null);
        void AudioModeReset.reset();
        break;
    }
    this.showTheLink();
  }

  private giveUp(why: string): void {
    this.disconnect();
    AppNotifications.instance.error(why);
  }

  /** As long as the list is not known, the dial stands where it stood. */
  private hearOfTheChannels(list: ChannelListState): void {
    const { channels, failure } = list;
    const isLoading = !isRead(list);
    this.change({ channels, isLoading, failure: failure?.message.trim() || null });
    if (isLoading || failure) return;

    const { store } = this.services;
    const room = TuningState.isJoined(this.state.value) ? activeChannel(store) : '';
    const channel = this.channelIn(channels, room) ?? channels.find(ChannelEntity.canJoinForPtt);
    if (channel) this.select(channel);
    else {
      this.change({ selected: '', selectedId: '' });
      if (room) leaveChannelThatWasTakenAway(store, () => this.disconnect());
    }

    const next = room && channelToMoveToWhenTakenOff(channels, this.selected, room);
    if (next) {
      const to = ChannelEntity.pttChannelId(next);
      VoiceTrace.event('channel.moved_off_taken_channel', { from: room, to });
      AudioPlayerHelper.playChannelChg();
      void this.setOut({ leavesAnother: true });
    }
    for (const wish of wishes) this.takeUp(wish);
  }

  private takeUp(wish: BehaviorSubject<string | null>): void {
    const id = wish.value;
    const { channels, isLoading, link } = this.state.value;
    if (!id || isLoading || channels.length === 0) return;
    wish.next(null);
    const channel = channels.find((one) => ChannelEntity.pttChannelId(one) === id);
    if (!channel) return void this.refuse(t('ptt.notOnYourList'), WarningIcon);
    if (link !== 'notOnAChannel' && activeChannel(this.services.store) === id) {
      return void this.refuse(t('ptt.alreadyOn', { channel: channel.name }), WarningIcon);
    }
    this.select(channel);
    void this.setOut({ leavesAnother: link !== 'notOnAChannel' });
  }

  /** The one that the person is on, else the one on the dial. By its id first: it may have another name by now. */
  private channelIn(channels: readonly ChannelEntity[], joined = ''): ChannelEntity | undefined {
    const id = joined || this.state.value.selectedId;
    const open = channels.filter(ChannelEntity.canJoinForPtt);
    return (
      open.find((channel) => ChannelEntity.pttChannelId(channel) === id) ??
      open.find((channel) => channel.name.trim() === this.selected)
    );
  }

  /** The session asks for the stored one. */
  private select(channel: ChannelEntity): void {
    const { store } = this.services;
    const { selected, selectedId } = this.state.value;
    const room = ChannelEntity.pttChannelId(channel) ?? '';
    if (channel.name !== selected || room !== selectedId) {
      this.change({ selected: channel.name, selectedId: room });
    }
    if (room && room !== this.stored('active_channel_id')) {
      void store.setStringValue('active_channel_id', room);
    }
    if (channel.name !== this.stored('active_channel_name')) {
      void store.setStringValue('active_channel_name', channel.name);
    }
  }

  private channelByName(name: string): ChannelEntity | undefined {
    return this.state.value.channels.find((channel) => channel.name.trim() === name.trim());
  }

  private refuse(why: string, icon: AppToastIcon): false {
    if (!this.following.closed) ToastUtils.showCustomPositionedToast(why, icon);
    return false;
  }

  private showTheLink(): void {
    const { state, channelLink } = this.services.session;
    // A channel that the phone has kept is looked for without end, so the person must be able to leave it.
    const isKept =
      channelLink.value === 'connecting' && state.value.kind === 'SocketJoinedRoom' && !state.value.joined;
    const link = this.way ? 'connecting' : isKept ? 'reconnecting' : channelLink.value;
    if (link !== this.state.value.link) this.change({ link });
  }

  private get storedDial() {
    return { selected: this.stored('active_channel_name'), selectedId: this.stored('active_channel_id') };
  }

  private stored(key: PlainKey): string {
    return this.services.store.getStringValue(key)?.trim() ?? '';
  }

  private change(change: Partial<TuningState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

import { type BehaviorSubject, merge, skip } from 'rxjs';
import LockIcon from '~icons/material-symbols/lock-outline';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { OneVoicePath, offerChannelBack, type TalkChannelHooks } from '../calls/OneVoicePath.ts';
import { activeChannel } from '../channel/activeChannel.ts';
import { lostChannel } from '../channel/list/lostChannel.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { sayTheWayInIsClosed } from './sayTheWayInIsClosed.ts';
import { TunedChannel, type TuningServices } from './tuning/TunedChannel.ts';
import { TuningState } from './tuning/TuningState.ts';
import { WayBack } from './tuning/WayBack.ts';
import { WayToAChannel } from './tuning/WayToAChannel.ts';

/** Channels that the person has asked for on other screens. */
const wishes = [pendingChannelJoin, offerChannelBack];

/**
 * The channel that the dial of the talk screen stands on. Here is what the person does about it: `WayToAChannel` leads
 * them there, and `WayBack` does what the app does by itself.
 */
export class ChannelTuning {
  readonly state: BehaviorSubject<TuningState>;

  private readonly tuned: TunedChannel;
  private readonly way: WayToAChannel;
  private readonly wayBack: WayBack;

  constructor(services: TuningServices) {
    this.tuned = new TunedChannel(services);
    this.state = this.tuned.state;
    this.way = new WayToAChannel(this.tuned);
    this.wayBack = new WayBack(this.tuned, this.way);
  }

  open(): void {
    const { way, tuned } = this;
    const { following } = tuned;
    const { list, session } = tuned.services;
    following.add(
      session.state.pipe(skip(1)).subscribe((state) => {
        if (state.kind === 'LeaveState') lostChannel().next(null);
        way.hear(state);
      }),
    );
    following.add(session.channelLink.subscribe(() => way.showTheLink()));
    following.add(CustomerAccountScope.restored.subscribe(() => tuned.takeTheStored()));
    this.wayBack.follow();
    for (const wish of wishes) following.add(merge(wish, list.state).subscribe(() => this.takeUp(wish)));
    OneVoicePath.instance.hooks = this.hooksForCalls();
    void session.restoreJoinedSession();
  }

  close(): void {
    this.tuned.following.unsubscribe();
    this.way.close();
  }

  /** Joins the channel with this id, or else the one that the dial stands on. */
  async connect(id?: string): Promise<void> {
    if (!AppPermissions.of(this.tuned.services.store).channelJoin) return sayTheWayInIsClosed();
    if (this.state.value.link === 'connecting') return;
    const channel = (id && this.tuned.find({ id })) || this.tuned.entity;
    const lost = lostChannel().value;
    const isRefused = lost?.to === 'aRefusal' && channel && ChannelEntity.pttChannelId(channel) === lost.id;
    const callsForHelp = OwnSos.isUnderWay(this.tuned.services.session.ownSos.value);
    if (isRefused && callsForHelp && this.wayBack.goOnElsewhere({ from: lost })) return;
    if (channel) this.tuned.select(channel);
    await this.setOut();
  }

  disconnect(): void {
    this.way.end();
    lostChannel().next(null);
  }

  /** The dial came to rest on a channel. False when the person stays where they are. */
  async switchTo(channel: ChannelEntity): Promise<boolean> {
    if (!ChannelEntity.canJoinForPtt(channel)) return this.tuned.refuse(t('ptt.channelDenied'), LockIcon);
    if (channel.name.trim() === this.tuned.name) return true;
    // Who is on a channel is asked whether they want to leave it.
    const isAskedLater = TuningState.isJoined(this.state.value);
    if (!isAskedLater && !(await this.tuned.services.questions.switchTo(channel.name))) return false;
    return this.pick(channel.name);
  }

  /** Somebody chose a channel by its name. False when they stay where they are. */
  async pick(name: string): Promise<boolean> {
    const { tuned } = this;
    const channel = this.state.value.channels.find((one) => one.name.trim() === name.trim());
    if (!channel || tuned.following.closed) return false;
    if (!ChannelEntity.canJoinForPtt(channel)) return tuned.refuse(t('ptt.channelDenied'), LockIcon);

    const current = tuned.name;
    const isChange = current !== channel.name.trim();
    // The channel may be gone by the time they have answered, and they want the other one all the same.
    const joins = this.state.value.link !== 'notOnAChannel';
    if (isChange && TuningState.isJoined(this.state.value)) {
      const { leaveTheChannel } = tuned.services.questions;
      const mayLeave = await leaveTheChannel(current || t('ptt.thisChannel'), channel.name);
      if (!mayLeave || tuned.following.closed) return false;
    }
    tuned.select(channel);
    if (!isChange) return true;
    AudioPlayerHelper.playChannelChg();
    if (joins) void this.setOut();
    else this.theyHaveChosen();
    return true;
  }

  /** By the person's own choice. */
  private setOut(): Promise<void> {
    this.theyHaveChosen();
    return this.way.setOut();
  }

  /** Whoever has left theirs for a call is still asked about that one, unless they are on a channel by then. */
  private theyHaveChosen(): void {
    if (lostChannel().value?.to !== 'aCall') lostChannel().next(null);
  }

  /** They ask the session, since a channel outlives this screen. One that is still being joined counts too. */
  private hooksForCalls(): TalkChannelHooks {
    const { session, store } = this.tuned.services;
    return {
      isOnAChannel: () => this.way.isUnderWay || session.channelLink.value !== 'notOnAChannel',
      channelName: () => this.tuned.name,
      channelId: () => this.state.value.selectedId || activeChannel(store),
      joinTheChannel: (id) => this.connect(id),
      leaveTheChannel: () => this.disconnect(),
      comeBackTo: (lost) => this.wayBack.comeBackTo(lost),
      goOnElsewhere: (how) => this.wayBack.goOnElsewhere(how),
    };
  }

  private takeUp(wish: BehaviorSubject<string | null>): void {
    const id = wish.value;
    const { channels, isLoading, link } = this.state.value;
    if (!id || isLoading || channels.length === 0) return;
    wish.next(null);
    const channel = channels.find((one) => ChannelEntity.pttChannelId(one) === id);
    if (!channel) return void this.tuned.refuse(t('ptt.notOnYourList'), WarningIcon);
    if (link !== 'notOnAChannel' && activeChannel(this.tuned.services.store) === id) {
      // After a call the app may be on the way there by itself.
      if (link !== 'onTheChannel') return;
      return void this.tuned.refuse(t('ptt.alreadyOn', { channel: channel.name }), WarningIcon);
    }
    this.tuned.select(channel);
    void this.setOut();
  }
}
